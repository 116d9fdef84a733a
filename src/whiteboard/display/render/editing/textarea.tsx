import { observer } from 'mobx-react-lite';
import { useEffect, useLayoutEffect, useRef, type CSSProperties, type RefObject } from 'react';
import { isPilvoWrappedObjectAccessible } from '../../../sync/engine/index';
import type { TextareaShape } from '../../../sync/model/index';
import {
  CNode,
  type ComponentImplement,
  type HtmlRendererProps,
  type ScreenImplement,
} from '../../engine/index';
import { colorOf } from '../member-color';
import { speaksChinese } from '../page-language';
import { rgb } from '../shapes/figure';
import { useCaretInSight } from './caret-in-sight';
import { styleOf, TextMeasure } from './text-measure';

/** Room for the caret behind the last letter, in pixels. */
const CARET_ROOM = 16;

const SHADOW_PLACE: CSSProperties = { width: 0, height: 0, overflow: 'hidden' };

type FieldRef = RefObject<HTMLTextAreaElement | null>;

/** What the model holds is shown, unless a word is being composed: writing into the field would break it. */
function useField(text: string) {
  const field = useRef<HTMLTextAreaElement>(null);
  const isComposing = useRef(false);
  useLayoutEffect(() => {
    if (field.current && !isComposing.current && field.current.value !== text) field.current.value = text;
  }, [text]);
  const composition = {
    onCompositionStart: () => void (isComposing.current = true),
    onCompositionEnd: () => void (isComposing.current = false),
  };
  return { field, composition };
}

/** The model's size of a text is that in its writer's font, and of what he had typed while his line was there. */
function fit(field: HTMLTextAreaElement): void {
  const { style } = field;
  style.minWidth = style.minHeight = '';
  const { clientWidth, clientHeight, scrollWidth, scrollHeight } = field;
  if (scrollWidth > clientWidth) style.minWidth = `${scrollWidth + CARET_ROOM}px`;
  if (scrollHeight > clientHeight) style.minHeight = `${scrollHeight}px`;
}

function useFocus(field: FieldRef, isMine: boolean): void {
  useEffect(() => {
    if (isMine) field.current?.focus({ preventScroll: true });
    else field.current?.blur();
  }, [field, isMine]);
}

/** Gives the float bar the sizes of what this member holds; sends the first measure of an own new text. */
function useMeasure(shadow: FieldRef, shape: TextareaShape, props: HtmlRendererProps, hasShadow: boolean) {
  const measure = useRef<TextMeasure | null>(null);
  const { context } = props;
  const isMine = shape.editedBy === context.observerId;
  useLayoutEffect(() => {
    measure.current = hasShadow && shadow.current ? new TextMeasure(shadow.current, shape) : null;
  }, [hasShadow, shadow, shape]);
  useEffect(() => {
    // Whoever else measures this text may have another font, or an older text.
    if (!isMine || !measure.current) return undefined;
    const send = () => {
      const box = measure.current?.box(shape.textareaBox.originalText);
      if (box) context.updateTextarea?.(box, shape.identifier, false);
    };
    const timer = setTimeout(send);
    return () => clearTimeout(timer);
  }, [isMine, context, shape]);
  useEffect(() => {
    const { textareaHub: hub, observerId } = context;
    hub?.addTextareaRectGetter(shape.identifier, (override) => {
      const isHeld = shape.selectedBy === observerId || shape.editedBy === observerId;
      if (!isHeld || !measure.current) return undefined;
      measure.current.box(shape.textareaBox.originalText);
      return measure.current.rectangle(override);
    });
    return () => hub?.removeTextareaRectGetter(shape.identifier);
  }, [context, shape]);
  return measure;
}

interface FieldProps {
  shape: TextareaShape;
  fontFamily: string | undefined;
  className: string;
}

/** Measures the text out of sight. */
function ShadowField({ shape, fontFamily, className, field }: FieldProps & { field: FieldRef }) {
  const style = { fontFamily, fontSize: shape.textSize, width: 0, height: 0, visibility: 'hidden' as const };
  return (
    <div style={SHADOW_PLACE} aria-hidden="true">
      <textarea
        ref={field}
        className={className}
        readOnly
        tabIndex={-1}
        spellCheck={false}
        wrap="off"
        style={style}
      />
    </div>
  );
}

interface VisibleFieldProps extends FieldProps {
  screen: ScreenImplement;
  isMine: boolean;
  onText(text: string): void;
}

/** The fields read the model themselves, so they watch it themselves. */
const VisibleField = observer(function VisibleField({
  shape,
  fontFamily,
  className,
  screen,
  isMine,
  onText,
}: VisibleFieldProps) {
  const { textareaBox: box, format, currentScale: scale, textSize } = shape;
  const { field, composition } = useField(box.originalText);
  const label = speaksChinese(screen.divElement) ? '文字' : 'Text';
  useFocus(field, isMine);
  useCaretInSight(field, shape, screen, isMine);
  useLayoutEffect(() => {
    if (field.current) fit(field.current);
  });
  const style = {
    ...styleOf(format),
    fontFamily,
    fontSize: textSize,
    color: rgb(format.color),
    width: box.width + CARET_ROOM,
    height: box.height,
    transform: `scale(${scale})`,
  };
  return (
    <div className="textarea-container" style={{ width: box.width * scale, height: box.height * scale }}>
      <textarea
        ref={field}
        className={className}
        aria-label={label}
        readOnly={!isMine}
        tabIndex={isMine ? 0 : -1}
        spellCheck={false}
        wrap="off"
        {...composition}
        onInput={({ currentTarget: typed }) => {
          onText(typed.value);
          fit(typed);
        }}
        style={style}
      />
    </div>
  );
});

const TextareaFields = observer(function TextareaFields(props: HtmlRendererProps) {
  const shape = props.payload as TextareaShape;
  const { context, cnode, screen } = props;
  const { fontFamily, observerId, textareaHub } = context;
  const shadow = useRef<HTMLTextAreaElement>(null);
  const isEdited = shape.editedBy !== undefined;
  const isMine = isEdited && shape.editedBy === observerId;
  const hasShadow = isMine || textareaHub !== undefined;
  const measure = useMeasure(shadow, shape, props, hasShadow);
  const onText = (text: string) => {
    const box = measure.current?.box(text);
    if (box) context.updateTextarea?.(box, shape.identifier, text !== '');
  };
  const className = `${isEdited ? 'editable-textarea' : 'readonly-textarea'}${isMine ? ' my-textarea' : ''}`;
  const borderColor = colorOf(shape.context, shape.editedBy);
  return (
    <CNode
      context={cnode}
      className={isEdited ? 'textarea-border' : 'textarea-layout'}
      fixedMode={isMine}
      style={{ borderColor }}
    >
      <VisibleField {...{ shape, fontFamily, className, screen, isMine, onText }} />
      {hasShadow && <ShadowField {...{ shape, fontFamily, className }} field={shadow} />}
    </CNode>
  );
});

/** A text on the board. Its editor types into a real field; the others see the same field, closed. */
export function TextareaShapeComponent(props: HtmlRendererProps) {
  return isPilvoWrappedObjectAccessible(props.payload as TextareaShape) ? (
    <TextareaFields {...props} />
  ) : null;
}

TextareaShapeComponent.willInterruptEvent = (
  { context }: ScreenImplement,
  { payload }: ComponentImplement,
): boolean => {
  const shape = payload as TextareaShape;
  return (
    isPilvoWrappedObjectAccessible(shape) &&
    shape.editedBy !== undefined &&
    shape.editedBy === context.observerId
  );
};
