import type { TextareaBox, TextareaFormat, TextareaShape, TextareaSize } from '../../../sync/model/index';

type FieldStyle = Pick<CSSStyleDeclaration, 'fontWeight' | 'fontStyle' | 'textDecorationLine'>;

export const styleOf = ({
  bold,
  italic,
  underline,
  lineThrough,
}: Omit<TextareaFormat, 'color'>): FieldStyle => ({
  fontWeight: bold ? 'bold' : 'normal',
  fontStyle: italic ? 'italic' : 'normal',
  textDecorationLine:
    [underline && 'underline', lineThrough && 'line-through'].filter(Boolean).join(' ') || 'none',
});

/** Measures texts in a hidden field that is as small as it can be: its scroll size is the text's. */
export class TextMeasure {
  private readonly smallest: { width: number; height: number };

  constructor(
    private readonly field: HTMLTextAreaElement,
    private readonly shape: TextareaShape,
  ) {
    const { value } = field;
    field.value = ' ';
    this.smallest = { width: field.scrollWidth, height: field.scrollHeight };
    field.value = value;
  }

  /** The size that the text needs, also under a format that it doesn't have yet. */
  rectangle(override: Partial<TextareaFormat> = {}): TextareaSize {
    const { field, smallest, shape } = this;
    Object.assign(field.style, styleOf({ ...shape.format, ...override }));
    return {
      scale: shape.currentScale,
      width: Math.max(field.scrollWidth, smallest.width),
      height: Math.max(field.scrollHeight, smallest.height),
    };
  }

  box(originalText: string): TextareaBox {
    this.field.value = originalText;
    return { ...this.rectangle(), textLines: [], originalText };
  }
}
