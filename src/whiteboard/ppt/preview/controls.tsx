/*
 * Draws the viewer's bar: buttons for pages, steps and panels, a field to jump to a page, and a
 * counter. It reads the viewer state as an observer, so a page turn or a toggled panel redraws it.
 * Pages and panels are changed on the state directly, while steps go up through `onStep` to the
 * component that holds the drawn slide.
 */
import {
  ChevronLeft,
  ChevronRight,
  NotebookText,
  PanelRight,
  SkipBack,
  SkipForward,
  type LucideIcon,
} from 'lucide-react';
import { observer } from 'mobx-react-lite';
import { useState, type KeyboardEvent } from 'react';
import type { Labels } from './labels';
import type { ViewerState } from './viewer-state';

const BUTTON = 'ppt-preview-controls-button';

interface ButtonProps {
  label: string;
  icon: LucideIcon;
  onClick: () => void;
  disabled?: boolean;
  /** Of a button that opens a panel. */
  isOpen?: boolean;
  className?: string;
}

/**
 * `onClick` and `disabled` arrive in the rest and are spread onto the element. Without `isOpen`
 * the value is undefined, and React leaves `aria-expanded` out.
 */
function Button({ label, icon: Icon, isOpen, className = '', ...button }: ButtonProps) {
  return (
    <button
      type="button"
      className={`${BUTTON} ${className}`}
      title={label}
      aria-label={label}
      aria-expanded={isOpen}
      {...button}
    >
      <Icon className="ppt-preview-animation-svg" strokeWidth={1.75} aria-hidden />
    </button>
  );
}

function JumpField({ viewer, labels }: { viewer: ViewerState; labels: Labels }) {
  const [text, setText] = useState('');
  // Leading digits are enough: "12a" gives 12. An empty field gives NaN, which blocks both the
  // button and Enter.
  const number = Number.parseInt(text, 10);
  const jump = () => {
    // Brings the number into range: of 20 pages, 35 becomes 20, and 0 or -3 becomes 1. The field
    // then shows the page that was asked for, and the state counts from zero, hence the `page - 1`
    // below.
    const page = Math.max(1, Math.min(number || 1, viewer.pages.length));
    setText(String(page));
    void viewer.goTo(page - 1);
  };
  const onKeyDown = ({ key, nativeEvent }: KeyboardEvent) => {
    // An Enter that confirms a word in an input method belongs to the composition and must not
    // jump.
    if (key === 'Enter' && !nativeEvent.isComposing && !Number.isNaN(number)) jump();
  };
  return (
    <>
      <input
        type="text"
        inputMode="numeric"
        aria-label={labels.pageNumber}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={onKeyDown}
      />
      <button type="button" className={BUTTON} disabled={Number.isNaN(number)} onClick={jump}>
        {labels.jumpTo}
      </button>
    </>
  );
}

interface ControlsProps {
  viewer: ViewerState;
  labels: Labels;
  onStep: (delta: number) => void;
}

export const Controls = observer(function Controls({ viewer, labels, onStep }: ControlsProps) {
  // The note button is disabled when there are no notes, but not while the panel is marked as
  // shown, so it can still be closed.
  const { index, pages, isSidebarShown, isNoteShown } = viewer;
  return (
    <div className="ppt-preview-controls">
      <Button
        label={labels.prePage}
        icon={SkipBack}
        disabled={index === 0}
        onClick={() => viewer.onPageToPrev()}
      />
      <Button label={labels.preStep} icon={ChevronLeft} onClick={() => onStep(-1)} />
      <Button label={labels.nextStep} icon={ChevronRight} onClick={() => onStep(1)} />
      <Button
        label={labels.nextPage}
        icon={SkipForward}
        disabled={index === pages.length - 1}
        onClick={() => viewer.onPageToNext()}
      />
      <JumpField viewer={viewer} labels={labels} />
      <Button
        className="ppt-preview-show-sidebar-svg"
        label={isSidebarShown ? labels.hideSidebar : labels.displaySidebar}
        icon={PanelRight}
        isOpen={isSidebarShown}
        disabled={!viewer.hasThumbnails}
        onClick={() => viewer.toggleSidebar()}
      />
      <Button
        className="ppt-preview-show-note-svg"
        label={isNoteShown ? labels.hideNote : labels.displayNote}
        icon={NotebookText}
        isOpen={isNoteShown}
        disabled={!isNoteShown && !viewer.notes.length}
        onClick={() => viewer.toggleNote()}
      />
      <span className="ppt-preview-controls-page">{`${labels.pageNumber}：${index + 1} / ${pages.length}`}</span>
    </div>
  );
});
