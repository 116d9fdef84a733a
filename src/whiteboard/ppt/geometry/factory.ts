import { ResourcePreLoader, type Rectangle } from '../document';
import { oncePerNode, type XMLNode } from '../xml';
import { FormulaEval, SildraContext } from './formula';
import { tracePath, type ShapePath } from './path';

const TEXT_EDGES = { rectLeft: 'l', rectTop: 't', rectRight: 'r', rectBottom: 'b' };

export const getPresetShapeDefinition = (name: string): XMLNode | undefined =>
  ResourcePreLoader.presetShapeDefinitons?.childElementOptional(name);

function setGuides(list: XMLNode | undefined, context: SildraContext, keep = false): void {
  for (const { attr } of list?.elements ?? []) {
    const name = attr.getString('name');
    if (keep && context.accessValue(name) !== undefined) continue;
    context.setVariable(name, new FormulaEval(attr.getString('fmla')).eval(context));
  }
}

export const SildraFactory = {
  /**
   * Evaluates a preset's definition or, with the prefix "a:", a custom geometry. Adjust values that the context holds
   * already are kept; the text rectangle is left in it.
   */
  renderSildraPath(definition: XMLNode, context: SildraContext, prefix = ''): ShapePath[] {
    const part = (name: string) => definition.childElementOptional(prefix + name);
    setGuides(part('avLst'), context, true);
    setGuides(part('gdLst'), context);
    for (const [variable, edge] of Object.entries(TEXT_EDGES))
      context.setVariable(variable, context.resolve(part('rect')?.attr.getStringOptional(edge) ?? edge));
    return (part('pathLst')?.elements ?? []).map((path) => tracePath(path, context, prefix));
  },
};

export interface Geometry {
  paths: ShapePath[];
  /** EMU. */
  textRectangle: Rectangle;
}

/** The outline of a shape or picture at the size that it is drawn in. A preset that isn't known is a rectangle. */
export const evaluateGeometry = oncePerNode((shape, width: number, height: number): Geometry => {
  const context = new SildraContext(width, height);
  const preset = shape.extraElementWithName('a:prstGeom');
  const custom = shape.extraElementWithName('a:custGeom');
  setGuides(preset?.childElementOptional('a:avLst'), context);
  const name = preset?.attr.getStringOptional('prst') ?? 'rect';
  const definition = custom ?? getPresetShapeDefinition(name) ?? getPresetShapeDefinition('rect');
  if (!definition) throw new Error('The preset shapes are not loaded');
  const paths = SildraFactory.renderSildraPath(definition, context, custom ? 'a:' : '');
  const [x = 0, y = 0, right = 0, bottom = 0] = Object.keys(TEXT_EDGES).map((edge) =>
    context.accessValue(edge),
  );
  return { paths, textRectangle: { x, y, width: right - x, height: bottom - y } };
});
