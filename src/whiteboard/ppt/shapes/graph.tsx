/*
 * Draws a graphic frame by the kind that its URI names. Tables have a renderer of their own;
 * charts, diagrams and embedded objects end in `Rendered`, which shows a ready picture or, failing
 * that, a labelled box. The chart and object renderers first look up where the deck keeps its own
 * picture, as each has it in a different place.
 */
import { createElement, memo, useState, type CSSProperties, type ReactNode } from 'react';
import { HtmlPicture, speaksChinese } from '../../display/index';
import { FRAME_KINDS, uriOfFrame, type FrameKind } from '../document';
import type { XMLNode } from '../xml';
import { Image, type ContentProps } from './shape';
import { TableGraph } from './table';

const WHOLE: CSSProperties = { position: 'absolute', left: 0, top: 0, width: '100%', height: '100%' };

const QUIET_BOX: CSSProperties = {
  ...WHOLE,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  boxSizing: 'border-box',
  overflow: 'hidden',
  border: '1px solid #8884',
  borderRadius: 4,
  background: '#8881',
  color: '#888',
  font: '14pt sans-serif',
};

/**
 * The keys serve as the English labels too, so a new entry gives both languages.
 */
const CHINESE = { Chart: '图表', Diagram: '图示', Object: '对象' };
type Label = keyof typeof CHINESE;

/**
 * The language is judged from the box itself, so the box is held in state and the label is drawn
 * again once it exists.
 */
function QuietBox({ label }: { label: Label }) {
  const [box, setBox] = useState<Element | null>(null);
  return (
    <div ref={setBox} style={QUIET_BOX}>
      {speaksChinese(box) ? CHINESE[label] : label}
    </div>
  );
}

/** The picture that the conversion service made of a frame, else the deck's own, else a box with a label. */
function Rendered({ label, picture, ...props }: ContentProps & { label: Label; picture?: XMLNode }) {
  const { shapeXML, params, enclosure } = props;
  // Pictures are looked up by the frame's kind and its id: a frame with the id 7 is asked for as
  // "spId7".
  const url = enclosure.slide.resourceLoader.loadURL(shapeXML.runtime.kind, `spId${params.spId}`);
  if (url) return <HtmlPicture address={() => url} draggable={false} style={WHOLE} />;
  return picture ? <Image {...props} imageXML={picture} /> : <QuietBox label={label} />;
}

/** Newer kinds of chart come with a picture of themselves, for programs that don't know them. */
function ChartGraph(props: ContentProps) {
  // Such a chart stands in `mc:Choice`, and its picture in the `mc:Fallback` beside it, so the way
  // leads up to the common parent and down again. A chart that stands elsewhere makes this false,
  // which the next line turns into undefined.
  const choice = props.shapeXML.parent;
  const picture = choice?.name === 'mc:Choice' && choice.parent?.childElementOptional('mc:Fallback', 'p:pic');
  return <Rendered {...props} label="Chart" picture={picture || undefined} />;
}

const DiagramGraph = (props: ContentProps) => <Rendered {...props} label="Diagram" />;

/** An embedded sheet, equation or drawing: the deck holds a picture of it. */
function ObjectGraph(props: ContentProps) {
  const data = props.shapeXML.childElement('a:graphic', 'a:graphicData');
  // The object may be wrapped in alternatives, in which case the fallback is searched; otherwise
  // it is looked for directly in the graphic data.
  const holder = data.childElementOptional('mc:AlternateContent', 'mc:Fallback') ?? data;
  const picture = holder.childElementOptional('p:oleObj', 'p:pic');
  return <Rendered {...props} label="Object" picture={picture} />;
}

/**
 * Leaves a trace for debugging and draws nothing, so an unknown frame doesn't fail the slide.
 */
function Unsupported({ shapeXML }: ContentProps) {
  console.debug('Unsupported graph', uriOfFrame(shapeXML));
  return null;
}

type Renderer = (props: ContentProps) => ReactNode;

/**
 * The `Record` type demands an entry for every `FrameKind`, so a new kind without a renderer
 * doesn't compile.
 */
const GRAPHS: Record<FrameKind, Renderer> = {
  table: TableGraph,
  chart: ChartGraph,
  diagram: DiagramGraph,
  object: ObjectGraph,
};

function subGraphClassWithURI(uri: string): Renderer {
  const kind = FRAME_KINDS.get(uri);
  return kind ? GRAPHS[kind] : Unsupported;
}

/** A `p:graphicFrame`. */
export const Graph = memo(function Graph(props: ContentProps) {
  // The renderers are constants of the module, so the same URI gives the same component type and
  // React keeps its state between renders.
  return createElement(subGraphClassWithURI(uriOfFrame(props.shapeXML)), props);
});
