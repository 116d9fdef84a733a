export { evaluateGeometry, getPresetShapeDefinition, SildraFactory } from './factory';
export { FormulaEval, FormulaRegistry, SildraContext } from './formula';
export { ArrowStyle, fromString } from './line-end';
export { Picture } from './picture';
export { Sildra, SildraClipping, svgBox } from './sildra';
