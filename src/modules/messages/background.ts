// pushed messages come in from the login on
import './push'
