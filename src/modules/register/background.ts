// what its forms offer is there from the login on, also without signal
import './ahead'
