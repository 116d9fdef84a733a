/*
 * Gives the float bar's labels in Chinese or in English, chosen at each call by the language of
 * the page around an element.
 */
import { speaksChinese } from '../page-language';

const EN = {
  bar: 'Selection',
  fontSize: 'Font size',
  larger: 'Larger text',
  smaller: 'Smaller text',
  bold: 'Bold',
  italic: 'Italic',
  underline: 'Underline',
  lineThrough: 'Strike through',
  color: 'Text colour',
  lock: 'Lock',
  unlock: 'Unlock',
  order: 'Order',
  toFront: 'Bring to front',
  toBack: 'Send to back',
  duplicate: 'Duplicate',
  delete: 'Delete',
};

/**
 * Taken from the English table, so a label added there fails to compile until the Chinese one has
 * it too.
 */
export type BarLabels = typeof EN;

const ZH: BarLabels = {
  bar: '选中的内容',
  fontSize: '字号',
  larger: '增大字号',
  smaller: '减小字号',
  bold: '加粗',
  italic: '斜体',
  underline: '下划线',
  lineThrough: '删除线',
  color: '文字颜色',
  lock: '锁定',
  unlock: '解锁',
  order: '层级',
  toFront: '置于顶层',
  toBack: '置于底层',
  duplicate: '复制',
  delete: '删除',
};

export const labelsAt = (element: Element | null): BarLabels => (speaksChinese(element) ? ZH : EN);
