/** The script that a host page loads: it defines `OrvanaEduSDK` and shows nothing by itself. */
import './infra/api';
