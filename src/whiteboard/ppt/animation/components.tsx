import {
  useCallback,
  useEffect,
  useState,
  useLayoutEffect,
  useMemo,
  useSyncExternalStore,
  type CSSProperties,
  type ReactNode,
} from 'react';
import { useSlide } from '../slide-context';
import { toPt } from '../style';
import type { XMLNode } from '../xml';
import { evenBands, measureBands, type PicturedText } from './pictured-text';
import { SlidePlayer } from './player';
import type { SequenceSteps } from './sequence';
import type { SlideAnimations } from './slide-animations';
import { backgroundKey, paragraphKey, type Piece } from './targets';
import { animatedStyle, type AnimatedValues } from './values';

/** It stays the same object while steps change, so a step redraws only the shapes that it touches. */
export type AnimeContext = SlidePlayer;

interface ProviderProps {
  slideAnimations: SlideAnimations;
  sequenceSteps: SequenceSteps;
  /** Where the slide stands before it is shown, when what follows is to be played on arrival. */
  stepsOnArrival?: SequenceSteps;
  disableAnimation?: boolean;
  renderChildren(animeContext: AnimeContext): ReactNode;
}

export function AnimationProvider(props: ProviderProps): ReactNode {
  const { slideAnimations, sequenceSteps, stepsOnArrival, disableAnimation } = props;
  const player = useMemo(() => {
    const steps = disableAnimation ? sequenceSteps : (stepsOnArrival ?? sequenceSteps);
    return new SlidePlayer(slideAnimations, steps, !disableAnimation);
    // oxlint-disable-next-line react/exhaustive-deps -- later steps are played by the same player
  }, [slideAnimations, disableAnimation]);
  useLayoutEffect(() => () => player.stop(), [player]);
  const steps = JSON.stringify(sequenceSteps);
  useLayoutEffect(() => player.moveTo(JSON.parse(steps) as SequenceSteps), [player, steps]);
  return props.renderChildren(player);
}

interface TargetProps {
  spId: string | undefined;
  /** None for the shapes of master and layout. */
  animeContext: AnimeContext | undefined;
  /** Called again on every frame in which the target moves; with nothing when it never does. */
  children(values?: AnimatedValues): ReactNode;
}

function useValues(player: AnimeContext | undefined, key: string): AnimatedValues | undefined {
  const subscribe = useCallback(
    (listener: () => void) => player?.manager.subscribe(key, listener) ?? (() => {}),
    [player, key],
  );
  return useSyncExternalStore(subscribe, () => player?.manager.valuesOf(key));
}

/** A shape, or only its background when its text is built apart from that. */
export function ShapeAnimation(props: TargetProps & { part?: 'background' }): ReactNode {
  const { spId = '', animeContext, part } = props;
  const values = useValues(animeContext, part ? backgroundKey(spId) : spId);
  const text = part ? undefined : animeContext?.animations.picturedTexts.get(spId);
  return text ? <Bands {...props} text={text} whole={values} /> : props.children(values);
}

/** Draws the shape once for each paragraph, cut to that paragraph's band. */
function Bands(props: TargetProps & { text: PicturedText; whole?: AnimatedValues }): ReactNode {
  const { spId, animeContext, text, whole } = props;
  const { resourceLoader, logger } = useSlide().data;
  const count = text.paragraphs.length;
  const url = resourceLoader.loadURL('slide', text.resourceId);
  const [bands, setBands] = useState(() => evenBands(count));
  useEffect(() => {
    if (!url || count === 1) return undefined;
    const life = new AbortController();
    measureBands(url, count, life.signal).then(setBands, (error: unknown) => {
      if (!life.signal.aborted) logger?.warn('the lines of a picture were not found: ', error);
    });
    return () => life.abort();
  }, [url, count, logger]);
  return text.paragraphs.map((index, at) => (
    <TextAnimation key={index} spId={spId} animeContext={animeContext} paragraphIndex={index}>
      {(values) => {
        const visible = whole?.visible !== false && values?.visible !== false;
        return props.children({ ...whole, ...values, visible, band: bands[at] });
      }}
    </TextAnimation>
  ));
}

/** One paragraph of a shape's text. */
export function TextAnimation(props: TargetProps & { paragraphIndex: number }): ReactNode {
  const { spId = '', animeContext, paragraphIndex } = props;
  return props.children(useValues(animeContext, paragraphKey(spId, paragraphIndex)));
}

interface RunProps {
  run: XMLNode;
  text: string;
  animeContext: AnimeContext | undefined;
}

/** The text of a run: bare, or in the words and letters that effects move and colour. */
export function AnimatedRun({ run, text, animeContext }: RunProps): ReactNode {
  const piece = animeContext?.animations.pieces.get(run);
  if (!piece || !animeContext) return text;
  // A field shows another text than the one that was saved with it.
  const shown = piece.text === text ? piece : { ...piece, text, parts: [] };
  return <AnimatedPiece piece={shown} player={animeContext} />;
}

function AnimatedPiece({ piece, player }: { piece: Piece; player: AnimeContext }): ReactNode {
  const values = useValues(player, piece.key);
  const content = useMemo(() => {
    const moves = ({ key, parts }: Piece): boolean => player.animations.mergers.has(key) || parts.some(moves);
    if (!piece.parts.some(moves)) return piece.text;
    return piece.parts.map((part) => <AnimatedPiece key={part.key} piece={part} player={player} />);
  }, [piece, player]);
  return values ? <span style={pieceStyle(values)}>{content}</span> : content;
}

/** A piece stays inline wherever it can: as a block it would break the lines at other places. */
function pieceStyle({ translateX, translateY, ...values }: AnimatedValues): CSSProperties {
  const style = animatedStyle(values);
  if (style.transform) Object.assign(style, { display: 'inline-block', textIndent: 0 });
  if (translateX || translateY)
    Object.assign(style, {
      position: 'relative',
      left: toPt(translateX ?? 0),
      top: toPt(translateY ?? 0),
    });
  if (values.textcolor) style.color = values.textcolor;
  if (values.bold !== undefined) style.fontWeight = values.bold ? 700 : 400;
  if (values.italic !== undefined) style.fontStyle = values.italic ? 'italic' : 'normal';
  if (values.underline) style.textDecoration = 'underline';
  return style;
}
