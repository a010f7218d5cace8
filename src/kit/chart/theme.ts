/** The charts in this client's colours, told apart also in sunlight. */
export const theme = {
  // whoever looks wants to read it, not to see it grow
  animation: false,
  color: ['#0b4f8a', '#e08a00', '#12713b', '#c22020', '#6a4c9c', '#0a8f9c', '#8a6d3b', '#51606e'],
  // a canvas ignores a font whose family is `inherit`, and writes every text at ten pixels: so the families are named
  textStyle: {
    fontFamily: "'Noto Sans CJK SC', 'Noto Sans SC', 'PingFang SC', sans-serif",
    fontSize: 14,
    color: '#14202b',
  },
}
