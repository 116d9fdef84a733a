/**
 * The default texts, in Chinese; `Labels` takes its keys from them, so a new text belongs here
 * first.
 */
export const LABELS = {
  prePage: '上一页',
  preStep: '上一步',
  nextStep: '下一步',
  nextPage: '下一页',
  jumpTo: '跳转到此页',
  hideSidebar: '隐藏侧边栏',
  displaySidebar: '显示侧边栏',
  hideNote: '隐藏备注',
  displayNote: '显示备注',
  pageNumber: '页码',
};

export type Labels = typeof LABELS;
