import { createElement, lazy, Suspense } from 'react';
import { mountIn } from '../../display/index';
import type { ViewerProps } from './viewer';

const Viewer = lazy(async () => ({ default: (await import('./viewer')).Viewer }));

/**
 * Shows a finished conversion in `element`, without a room: pages, steps, thumbnails and notes. With an inline
 * width on the element the viewer is scaled to fit it. It always fetches ahead, whatever `_preload` says.
 */
export function previewPPT(
  conversionResponse: ViewerProps['conversion'],
  element: HTMLElement,
  config?: { international?: ViewerProps['labels'] },
  _preload = false,
  userFonts?: ViewerProps['userFonts'],
  logger?: ViewerProps['logger'],
  _pptParams?: object,
): void {
  Object.assign(element.style, { display: 'flex', alignItems: 'center', justifyContent: 'center' });
  const props = { conversion: conversionResponse, labels: config?.international, userFonts, logger };
  mountIn(element, createElement(Suspense, null, createElement(Viewer, { ...props, parent: element })));
}
