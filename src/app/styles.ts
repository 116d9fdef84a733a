import containers from './containers/containers.css?inline';
import dialogs from './dialogs/dialogs.css?inline';
import pretest from './pages/pretest/pretest.css?inline';
import plugins from './plugins/plugins.css?inline';
import compact from './rooms/compact.css?inline';
import rooms from './rooms/rooms.css?inline';
import toasts from './toasts/toasts.css?inline';

/** Rules of the classroom's own pages, beside those of the kit. Each file keeps below `.orvana-classroom`. */
export const classroomRules = [pretest, plugins, rooms, containers, dialogs, toasts, compact].join('\n');
