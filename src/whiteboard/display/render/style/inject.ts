import { adoptRules, WEIGHT } from '../../../../base/style-sheets';
import boardStyle from './board.css?inline';
import cursorStyle from './cursors.css?inline';
import playerStyle from './players.css?inline';

/** Everything of the board that is drawn or felt hangs below an element of this class. */
export const ROOT_CLASS = 'pennet-whiteboard';
const ROOT = `.${ROOT_CLASS}`;

/** Applications reset the styles that their host page has for fields and buttons; those of the board weigh more. */
function inject(css: string): void {
  adoptRules(document, css.replaceAll(ROOT, ROOT.repeat(3) + WEIGHT));
}

/** The stylesheet of all screens; to be called once, when the package is loaded. */
export const injectStyle = (): void => inject(boardStyle + playerStyle);

/** The tools' cursors. An application with cursors of its own leaves them out. */
export const injectCustomStyle = (): void => inject(cursorStyle);
