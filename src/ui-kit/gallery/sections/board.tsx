import { useState } from 'react';
import {
  CameraPlaceHolder,
  Card,
  Colors,
  Icon,
  type IconType,
  Loading,
  Pens,
  type Tool,
  ToolCabinet,
  Toolbar,
  type ToolProps,
  transI18n,
  ZoomController,
} from '../..';
import { RewardPlayer } from '../../feedback/RewardPlayer';
import { Item } from '../Item';

function PensTool({ hover, isActive, onClick }: ToolProps) {
  const [pen, setPen] = useState<IconType>('pen');
  const choose = (next: IconType) => {
    setPen(next);
    onClick?.('pen');
  };
  const label = transI18n('scaffold.pencil');
  return <Pens label={label} activePen={pen} isActive={isActive} hover={hover} onClick={choose} />;
}

function ColorsTool() {
  const [color, setColor] = useState('#0073ff');
  return (
    <Colors
      label={transI18n('scaffold.color')}
      activeColor={color}
      colorSliderMin={1}
      colorSliderMax={31}
      colorSliderDefault={10}
      colorSliderStep={0.3}
      onClick={setColor}
    />
  );
}

function CabinetTool({ hover }: ToolProps) {
  const [id, setId] = useState('laser');
  const entries = [
    { id: 'screenShare', icon: <Icon type="share-screen" />, name: transI18n('scaffold.screen_share') },
    { id: 'laser', icon: <Icon type="laser-pointer" />, name: transI18n('scaffold.laser_pointer') },
    { id: 'countdown', icon: <Icon type="share-screen" />, name: 'Countdown' },
  ];
  const label = transI18n('scaffold.tools');
  return <ToolCabinet label={label} cabinetList={entries} activeItem={id} hover={hover} onClick={setId} />;
}

const toolsFor = (isReady: boolean): Tool[] => [
  { value: 'selection', label: 'scaffold.selector', icon: 'select', hover: isReady },
  { value: 'pen', label: 'scaffold.pencil', icon: 'pen', component: PensTool, hover: isReady },
  { value: 'text', label: 'scaffold.text', icon: 'text', hover: isReady },
  { value: 'eraser', label: 'scaffold.eraser', icon: 'eraser', hover: isReady },
  { value: 'color', label: 'scaffold.color', icon: 'circle', component: ColorsTool, hover: isReady },
  { value: 'blank-page', label: 'scaffold.blank_page', icon: 'blank-page', hover: isReady },
  { value: 'hand', label: 'scaffold.move', icon: 'hand', hover: isReady },
  { value: 'cloud', label: 'scaffold.cloud_storage', icon: 'cloud', hover: true },
  { value: 'tools', label: 'scaffold.tools', icon: 'tools', component: CabinetTool, hover: true },
  { value: 'register', label: 'scaffold.user_list', icon: 'register', hover: true },
];
const ready = toolsFor(true);
const notReady = toolsFor(false);

function Board({ tools = ready, height = 480, isOpen = true }) {
  const [active, setActive] = useState('pen');
  return (
    <div className="gallery-board" style={{ height }}>
      <Toolbar tools={tools} active={active} defaultOpened={isOpen} onClick={setActive} />
    </div>
  );
}

export default function BoardTools() {
  return (
    <section className="gallery gallery-room">
      <Item title="Toolbar">
        <Board />
      </Item>
      <Item title="Board not ready">
        <Board tools={notReady} />
      </Item>
      <Item title="Too tall for the board">
        <Board height={320} />
      </Item>
      <Item title="Folded, user list only">
        <Board height={120} isOpen={false} />
        <Board height={120} tools={ready.slice(-1)} />
      </Item>
      <Item title="Zoom and pages">
        <div className="gallery-line">
          <ZoomController zoomValue={100} currentPage={3} totalPage={12} maximum />
        </div>
        <ZoomController />
        <ZoomController maximum isCovered />
      </Item>
      <Item title="Places without a picture">
        <div className="gallery-line">
          {(['muted', 'loading', 'broken', 'stopped', 'none'] as const).map((state) => (
            <Card key={state} width={144} height={144}>
              <CameraPlaceHolder state={state} />
            </Card>
          ))}
        </div>
      </Item>
      <Item title="Entering the room, a star">
        <div className="gallery-line">
          <Card>
            <Loading />
          </Card>
          <RewardPlayer width={200} height={200} duration={3600_000} />
        </div>
      </Item>
      <Item title="Signals and marks">
        <div className="gallery-line">
          <Icon type="good-signal" />
          <Icon type="normal-signal" />
          <Icon type="bad-signal" />
          <Icon type="unknown-signal" />
          <Icon type="record" />
          <Icon type="recording" />
          <Icon type="on-podium" />
          <Icon type="invite-to-podium" />
          <Icon type="authorized-operate" />
          <Icon type="un-authorized-operate" />
          <Icon type="un-authorized-un-operate" />
          <Icon type="star" />
          <Icon type="star-outline" />
          <Icon type="hands-up" color="var(--accent)" />
          <Icon type="hands-up-student" color="var(--icon-idle)" />
        </div>
      </Item>
    </section>
  );
}
