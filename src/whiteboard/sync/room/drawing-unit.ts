import type { TavlaModel as Model, TavlaRender } from '../../contract';
import { EnginesHub } from '../../display/index';
import * as TavlaModel from '../model/index';
import { registerUnit } from '../model/loader/unit';

/** The drawing model and its renderers, which are fetched apart from the rest of the package. */
export function register(): void {
  const model = TavlaModel as unknown as Model;
  const render = { TavlaModel: model, EnginesHub } as TavlaRender;
  registerUnit(() => ({ 'tavla-model': model, 'tavla-render': render }));
}
