import './tokens.css';
import './fonts.css';
import './foundation/foundation.css';
