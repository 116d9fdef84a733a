export { TxBody } from './body';
export { autoNumberBulletChar, BuIndexCounter, hasText } from './numbering';
export { getBulletChar } from '../../../base/symbol-fonts';
export { get, getPadding } from './values';
export { PresetType } from './warp';
export { isFlexSpaceBetween, Line } from './wrapped';
