import { EventReporter } from '../session-core/base/event-reporter';

/** Reports of the stores. It never sends a heartbeat: the session core's own reporter does. */
export const reportService = new EventReporter('viruz');
