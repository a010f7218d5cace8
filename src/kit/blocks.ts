/**
 * The blocks that a page uses without importing them: `<Facts :facts />`. Both the types and the build
 * (`vite.config.ts`) know them from this list. A component that is missing in it, or misspelt, is an error of the types.
 */
export {
  Badge,
  Button,
  Cell,
  CellGroup,
  Checkbox,
  DatePicker,
  Field,
  FloatingPanel,
  Grid,
  GridItem,
  Icon,
  NoticeBar,
  PickerGroup,
  Progress,
  PullRefresh,
  Search,
  SwipeCell,
  Switch,
  Tab,
  Tabbar,
  TabbarItem,
  Tag,
  TimePicker,
} from 'vant'
export { default as AngleField } from './form/AngleField.vue'
export { default as CellStrip } from './chart/CellStrip.vue'
export { default as Chart } from './chart/Chart.vue'
export { default as ChartTools } from './chart/ChartTools.vue'
export { default as CheckList } from './pick/CheckList.vue'
export { default as ChoiceField } from './form/ChoiceField.vue'
export { default as Choosers } from './report/Choosers.vue'
export { default as DataTable } from './table/DataTable.vue'
export { default as DayRange } from './dates/DayRange.vue'
export { default as DrawingSurface } from './drawing/DrawingSurface.vue'
export { default as Facts } from './record/Facts.vue'
export { default as FieldRow } from './form/FieldRow.vue'
export { default as FiguresPanel } from './report/FiguresPanel.vue'
export { default as FilterBar } from './filter/FilterBar.vue'
export { default as FilterMenus } from './filter/FilterMenus.vue'
export { default as Fold } from './form/Fold.vue'
export { default as FormFields } from './form/FormFields.vue'
export { default as FormSections } from './form/FormSections.vue'
export { default as GradeMark } from './list/GradeMark.vue'
export { default as InfoLines } from './map/InfoLines.vue'
export { default as LayerMenu } from './map/LayerMenu.vue'
export { default as ListButtons } from './list/ListButtons.vue'
export { default as ListPage } from './list/ListPage.vue'
export { default as Loaded } from './load/Loaded.vue'
export { default as LockedField } from './form/LockedField.vue'
export { default as MapOverview } from './map/MapOverview.vue'
export { default as MapView } from './map/MapView.vue'
export { default as MenuStrip } from './screen/MenuStrip.vue'
export { default as MonthStrip } from './dates/MonthStrip.vue'
export { default as OptionChips } from './record/OptionChips.vue'
export { default as OptionsField } from './form/OptionsField.vue'
export { default as PagedList } from './list/PagedList.vue'
export { default as PaperSteps } from './paper/PaperSteps.vue'
export { default as PeriodBar } from './dates/PeriodBar.vue'
export { default as PhotoStrip } from './photos/PhotoStrip.vue'
export { default as PickFrame } from './pick/PickFrame.vue'
export { default as PickRow } from './pick/PickRow.vue'
export { default as PictureGrid } from './record/PictureGrid.vue'
export { default as RateBar } from './chart/RateBar.vue'
export { default as RepeatedRows } from './form/RepeatedRows.vue'
export { default as ReportPage } from './report/ReportPage.vue'
export { default as ResumedNote } from './screen/ResumedNote.vue'
export { default as Row } from './list/Row.vue'
export { default as RowFrame } from './form/RowFrame.vue'
export { default as Screen } from './screen/Screen.vue'
export { default as SheetFrame } from './screen/SheetFrame.vue'
export { default as SignButton } from './form/SignButton.vue'
export { default as SignSlot } from './signature/SignSlot.vue'
export { default as SignaturePad } from './signature/SignaturePad.vue'
export { default as Standing } from './screen/Standing.vue'
export { default as StepButton } from './form/StepButton.vue'
export { default as SwipeRow } from './list/SwipeRow.vue'
export { default as SwitchButtons } from './filter/SwitchButtons.vue'
export { default as SwitchField } from './form/SwitchField.vue'
export { default as TalkButton } from './voice/TalkButton.vue'
export { default as TextBox } from './form/TextBox.vue'
export { default as TickBar } from './ticks/TickBar.vue'
export { default as TickButton } from './ticks/TickButton.vue'
export { default as TypedField } from './form/TypedField.vue'
export { default as UnconfirmedBar } from './screen/UnconfirmedBar.vue'
export { default as VerdictBar } from './form/VerdictBar.vue'
export { default as VoiceBar } from './voice/VoiceBar.vue'
export { default as VoiceStrip } from './voice/VoiceStrip.vue'
export { default as WaitingFiles } from './photos/WaitingFiles.vue'
export { default as WeekStrip } from './dates/WeekStrip.vue'
export { default as WideButton } from './form/WideButton.vue'
export { Tabs } from './screen/tabs'

type Blocks = typeof import('./blocks')
declare module 'vue' {
  interface GlobalComponents extends Blocks {}
}
