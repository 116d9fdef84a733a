import { BizHeader, CameraPlaceHolder, VideoMarqueeList, VideoPlayer, type VideoPlayerProps } from '../..';
import { Item } from '../Item';

const WALLS = ['#b4c4d2', '#d6beb3', '#d8ccb0', '#c3d2c5'];

/** In place of a camera. */
const wall = (index: number) => <div style={{ background: WALLS[index % WALLS.length] }} />;

const tile = (uid: number, username: string, more: VideoPlayerProps = {}): VideoPlayerProps => ({
  uid,
  username,
  micEnabled: true,
  cameraEnabled: true,
  isHost: true,
  controlPlacement: 'bottom',
  children: wall(uid),
  ...more,
});

const TILES = [
  tile(0, 'Noah Brandt'),
  tile(1, 'Aleksandra Wiśniewska-Kowalczyk', { stars: 12, micVolume: 1, whiteboardGranted: true }),
  tile(2, 'Emil Sørensen', {
    stars: 2,
    micEnabled: false,
    cameraEnabled: false,
    children: <CameraPlaceHolder state="muted" />,
  }),
  tile(3, 'Lucía Ferrer', { children: <CameraPlaceHolder /> }),
  tile(4, 'Ines Duarte', { children: <CameraPlaceHolder state="broken" /> }),
  tile(5, 'Theo Laurent', { micEnabled: false, children: undefined }),
  tile(6, 'Amara Obi', { stars: 1, micVolume: 0.35 }),
];

const MONITOR = { networkLatency: 48, packetLostRate: 0.2, networkQuality: 'excellent', cpuUsage: 23 };

export default function Room() {
  return (
    <section className="gallery gallery-room">
      <Item title="Header of a teacher, recording, and of a student after the class" style={{ width: 1035 }}>
        <BizHeader
          title="Year 5 Maths: Fractions"
          classState="in-class"
          classStatusText="Started: 12 mins 34 secs"
          userType="teacher"
          signalQuality="excellent"
          monitor={MONITOR}
          isNative
          isRecording
          onClick={console.log}
        />
        <br />
        <BizHeader
          title="Open lecture: The scale of the universe"
          classState="end-class"
          classStatusText="Ended: 00 mins 10 secs"
          signalQuality="good"
          monitor={MONITOR}
          onClick={console.log}
        />
      </Item>
      <Item title="Tiles that fit" style={{ width: 1092 }}>
        <VideoMarqueeList videoStreamList={TILES} />
      </Item>
      <Item title="Tiles that don't" style={{ width: 754 }}>
        <VideoMarqueeList videoStreamList={TILES} />
      </Item>
      <Item title="Teacher" style={{ width: 256 }}>
        <VideoPlayer
          {...tile(3, 'Maya Lindqvist', { micVolume: 0.4, userType: 'teacher' })}
          {...{ hideOffPodium: true, hideBoardGranted: true, hideStars: true }}
          controlPlacement="left"
          placement="left"
          style={{ height: 144 }}
        />
      </Item>
    </section>
  );
}
