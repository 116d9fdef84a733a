/*
 * Draws the whole preview: the controls, and a stage with the slide or a notice in its place, the
 * notes and the thumbnails, scaled together to the parent. One `ViewerState` is made per mounted
 * component, and the observers here redraw from it. Mounting opens the first page and unmounting
 * closes the state. Page turns go to that state, steps to the drawn `Slide`.
 */
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef, useState } from 'react';
import { adoptRules, WEIGHT } from '../../../base/style-sheets';
import { HtmlPicture } from '../../display/index';
import type { Size } from '../../primitives';
import { MissingPage } from '../missing-page';
import { Slide } from '../slide';
import { Controls } from './controls';
import { LABELS, type Labels } from './labels';
import { Note } from './notes';
import { ViewerState, type ViewerSource } from './viewer-state';
import rules from './viewer.css?inline';

// Twice: the viewer may stand in an application whose reset has the weight once.
adoptRules(document, `${WEIGHT}${WEIGHT} { ${rules} }`);

const CONTROLS_HEIGHT = 40;
const SCROLLING = 'ppt-preview-beauty-scroll-bar';
/** For a conversion without pages. */
const EMPTY_STAGE: Size = { width: 480, height: 270 };

export interface ViewerProps extends ViewerSource {
  parent: HTMLElement;
  labels?: Partial<Labels>;
}

/** A parent without an inline width takes the viewer as large as it is. */
function useScaleToFit(parent: HTMLElement, width: number, height: number): number {
  const [scale, setScale] = useState(1);
  useLayoutEffect(() => {
    // The smaller ratio wins, so that both sides fit: 960 by 580 in a parent of 480 by 435 gives
    // 0.5 and 0.75, hence 0.5. It also enlarges when the parent is bigger.
    const fit = () =>
      setScale(parent.style.width ? Math.min(parent.clientWidth / width, parent.clientHeight / height) : 1);
    // Measured within the layout effect, so the first paint has the right scale already.
    fit();
    const watcher = new ResizeObserver(fit);
    watcher.observe(parent);
    return () => watcher.disconnect();
  }, [parent, width, height]);
  return scale;
}

/**
 * The hidden bar stays in the document; `inert` keeps its buttons out of reach of focus and
 * clicks. A page without a preview is left out, but the others keep their numbers: if page 2 has
 * none, the list reads 1, 3.
 */
const Sidebar = observer(function Sidebar({ viewer }: { viewer: ViewerState }) {
  const { pages, isSidebarShown } = viewer;
  const item = (preview: string, index: number) => (
    <button
      key={index}
      type="button"
      className="ppt-preview-sidebar-item"
      aria-current={index === viewer.index}
      onClick={() => void viewer.goTo(index)}
    >
      <HtmlPicture
        address={() => preview}
        alt="PPT略缩图"
        loading="lazy"
        style={{ aspectRatio: pages[index]!.width / pages[index]!.height }}
      />
      <span className="ppt-preview-sidebar-span">{index + 1}</span>
    </button>
  );
  return (
    <div className={`ppt-preview-sidebar ${SCROLLING}`} inert={!isSidebarShown}>
      {pages.map(({ preview }, index) => preview && item(preview, index))}
    </div>
  );
});

/**
 * As with the sidebar, a closed panel stays in the document but is inert.
 */
const Notes = observer(function Notes({ viewer }: { viewer: ViewerState }) {
  return (
    <div className={`ppt-preview-note ${SCROLLING}`} inert={!viewer.isNoteShown}>
      {viewer.notes.map((paragraph, at) => (
        <Note key={at} paragraph={paragraph} />
      ))}
    </div>
  );
});

export const Viewer = observer(function Viewer({ parent, labels, ...source }: ViewerProps) {
  // Built from the first props alone. Another conversion passed later is not picked up without a
  // new mount, whereas `labels` and `parent` are read at every render.
  const [viewer] = useState(() => new ViewerState(source));
  // Empty while a page loads or is missing, because no `Slide` is drawn then. `onStep` relies on
  // that to choose between a step and a page turn.
  const drawn = useRef<Slide>(null);
  useLayoutEffect(() => {
    void viewer.goTo(0);
    return () => viewer.close();
  }, [viewer]);
  const { slide, index, isLoading, pages, pptState } = viewer;
  // The first page gives the stage its size, also for later pages.
  const { width, height } = pages[0] ?? EMPTY_STAGE;
  // The controls are inside the scaled box, so their height counts: a page 540 high is fitted as
  // 580.
  const scale = useScaleToFit(parent, width, height + CONTROLS_HEIGHT);
  // A page that is missing has no steps.
  const onStep = (delta: number) =>
    drawn.current ? drawn.current.changeStep(delta) : void viewer.goTo(index + delta);
  return (
    <div className="ppt-preview-main-container" style={{ width, transform: `scale(${scale})` }}>
      {pages.length > 0 && <Controls viewer={viewer} labels={{ ...LABELS, ...labels }} onStep={onStep} />}
      <div className="ppt-preview-stage" style={{ height }} aria-busy={isLoading}>
        {!isLoading && slide && (
          <Slide key={index} ref={drawn} data={slide} pptState={pptState} stateAdapter={viewer} />
        )}
        {!isLoading && !slide && <MissingPage />}
        {viewer.notes.length > 0 && <Notes viewer={viewer} />}
        {viewer.hasThumbnails && <Sidebar viewer={viewer} />}
      </div>
    </div>
  );
});
