/*
 * Maps the names used by the kit to components that draw them. `Icon` looks a name up here and
 * hands the drawing its size, view box and stroke, so what is listed must pass those props on to
 * an svg element. Most entries are Lucide icons taken as they are; the signal and recording marks
 * are put together here from several shapes. The map is built once as the module loads, so each
 * name keeps the same component from render to render. Each icon is imported by its own path, and
 * a new one needs both an import and an entry.
 */
import CircleAlert from 'lucide-react/icons/circle-alert';
import Check from 'lucide-react/icons/check';
import ChevronDown from 'lucide-react/icons/chevron-down';
import ChevronLeft from 'lucide-react/icons/chevron-left';
import ChevronRight from 'lucide-react/icons/chevron-right';
import ChevronsLeft from 'lucide-react/icons/chevrons-left';
import ChevronsRight from 'lucide-react/icons/chevrons-right';
import Circle from 'lucide-react/icons/circle';
import CircleDot from 'lucide-react/icons/circle-dot';
import Cloud from 'lucide-react/icons/cloud';
import Ellipsis from 'lucide-react/icons/ellipsis';
import Eraser from 'lucide-react/icons/eraser';
import FileAudio from 'lucide-react/icons/file-audio';
import FilePlus from 'lucide-react/icons/file-plus';
import FileText from 'lucide-react/icons/file-text';
import FileType from 'lucide-react/icons/file-type';
import Film from 'lucide-react/icons/film';
import Hand from 'lucide-react/icons/hand';
import Image from 'lucide-react/icons/image';
import Laser from 'lucide-react/icons/laser';
import LayoutGrid from 'lucide-react/icons/layout-grid';
import LoaderCircle from 'lucide-react/icons/loader-circle';
import LogOut from 'lucide-react/icons/log-out';
import Maximize from 'lucide-react/icons/maximize';
import MessageSquare from 'lucide-react/icons/message-square';
import MessageSquareOff from 'lucide-react/icons/message-square-off';
import Mic from 'lucide-react/icons/mic';
import MicOff from 'lucide-react/icons/mic-off';
import Minimize from 'lucide-react/icons/minimize';
import Minus from 'lucide-react/icons/minus';
import MonitorUp from 'lucide-react/icons/monitor-up';
import MousePointer2 from 'lucide-react/icons/mouse-pointer-2';
import Move from 'lucide-react/icons/move';
import Pencil from 'lucide-react/icons/pencil';
import PencilOff from 'lucide-react/icons/pencil-off';
import Phone from 'lucide-react/icons/phone';
import PhoneCall from 'lucide-react/icons/phone-call';
import Presentation from 'lucide-react/icons/presentation';
import Search from 'lucide-react/icons/search';
import Settings from 'lucide-react/icons/settings';
import Sheet from 'lucide-react/icons/sheet';
import Signal from 'lucide-react/icons/signal';
import SignalHigh from 'lucide-react/icons/signal-high';
import SignalLow from 'lucide-react/icons/signal-low';
import Slash from 'lucide-react/icons/slash';
import Square from 'lucide-react/icons/square';
import SquareUser from 'lucide-react/icons/square-user';
import Star from 'lucide-react/icons/star';
import Trash2 from 'lucide-react/icons/trash-2';
import Type from 'lucide-react/icons/type';
import Unplug from 'lucide-react/icons/unplug';
import Users from 'lucide-react/icons/users';
import Video from 'lucide-react/icons/video';
import VideoOff from 'lucide-react/icons/video-off';
import Volume2 from 'lucide-react/icons/volume-2';
import WifiOff from 'lucide-react/icons/wifi-off';
import X from 'lucide-react/icons/x';
import ZoomIn from 'lucide-react/icons/zoom-in';
import ZoomOut from 'lucide-react/icons/zoom-out';
import type { ComponentType, SVGProps } from 'react';

/**
 * Takes the plain attributes of an svg element, which is all that `Icon` passes, so drawings made
 * here and those of the library can stand in the same map.
 */
export type Glyph = ComponentType<SVGProps<SVGSVGElement>>;

/** Bars of the present quality over the pale whole of five. */
const signal = (bars?: Glyph): Glyph =>
  function SignalBars(props) {
    // JSX takes a lower-case tag for an element of the page, so the component needs a name with a
    // capital. Without bars, as for 'unknown-signal', the ground alone is drawn. Both layers
    // measure 24 units, the space inside the view box that `Icon` sets, and so lie exactly over
    // each other, with or without a margin.
    const Bars = bars;
    return (
      <svg {...props}>
        <Signal className="signal-ground" width="24" height="24" />
        {Bars && <Bars width="24" height="24" />}
      </svg>
    );
  };

/**
 * `Icon` passes a fill of "none" and a stroke for the whole drawing. The ring takes both as they
 * come and reaches from 2 to 22 of the 24 units. The dot overrides both: it is filled with the
 * text colour, and without an outline its radius stays 4.5.
 */
const RecordingMark: Glyph = (props) => (
  <svg {...props}>
    <circle cx="12" cy="12" r="10" />
    <circle cx="12" cy="12" r="4.5" fill="currentColor" stroke="none" />
  </svg>
);

/**
 * The keys make up `IconType`. `satisfies` checks that each value can be drawn and still keeps the
 * exact keys; a declared type of `Record<string, Glyph>` would let any misspelt name pass. Several
 * names share a drawing, such as 'star' and 'star-outline' or the two 'authorized-' ones: what
 * sets them apart is the class "icon-" with the name, which `Icon` puts on the element, so they
 * can't be merged without losing that. The "format-" names are built from a file's kind, and a
 * kind without an entry here draws nothing. `IconBox` holds the colours for the same kinds, so a
 * new one belongs in both places.
 */
export const glyphs = {
  'good-signal': signal(Signal),
  'normal-signal': signal(SignalHigh),
  'bad-signal': signal(SignalLow),
  'unknown-signal': signal(),
  record: CircleDot,
  recording: RecordingMark,
  set: Settings,
  exit: LogOut,
  close: X,
  more: Ellipsis,
  select: MousePointer2,
  text: Type,
  eraser: Eraser,
  hand: Move,
  pen: Pencil,
  square: Square,
  circle: Circle,
  line: Slash,
  'blank-page': FilePlus,
  cloud: Cloud,
  tools: LayoutGrid,
  register: Users,
  'share-screen': MonitorUp,
  'laser-pointer': Laser,
  max: Maximize,
  min: Minimize,
  'zoom-in': ZoomIn,
  'zoom-out': ZoomOut,
  backward: ChevronLeft,
  forward: ChevronRight,
  down: ChevronDown,
  fold: ChevronsLeft,
  unfold: ChevronsRight,
  'microphone-on': Mic,
  'microphone-off': MicOff,
  'microphone-on-outline': Mic,
  'microphone-off-outline': MicOff,
  camera: Video,
  'camera-off': VideoOff,
  'camera-broken': Unplug,
  'camera-stopped': WifiOff,
  loading: LoaderCircle,
  'on-podium': SquareUser,
  'invite-to-podium': SquareUser,
  'authorized-operate': Pencil,
  'authorized-un-operate': Pencil,
  'un-authorized-operate': PencilOff,
  'un-authorized-un-operate': PencilOff,
  star: Star,
  'star-outline': Star,
  'private-call-on': PhoneCall,
  'private-call-off': Phone,
  'hands-up': Hand,
  'hands-up-student': Hand,
  chat: MessageSquare,
  'chat-off': MessageSquareOff,
  minimise: Minus,
  checked: Check,
  'red-caution': CircleAlert,
  whiteboard: Presentation,
  search: Search,
  delete: Trash2,
  speaker: Volume2,
  'format-ppt': Presentation,
  'format-word': FileText,
  'format-excel': Sheet,
  'format-pdf': FileType,
  'format-audio': FileAudio,
  'format-video': Film,
  'format-image': Image,
} satisfies Record<string, Glyph>;
