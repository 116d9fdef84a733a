import { cleanup, render, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { RewardPlayer } from './feedback/RewardPlayer';
import { HomeAbout } from './home/HomeAbout';
import {
  Colors,
  HandsUpSender,
  Home,
  Pens,
  ScreenShare,
  ToolCabinet,
  Toolbar,
  useMounted,
  VideoMarqueeList,
  ZoomController,
} from './index';
import { Slider } from './inputs/Slider';

vi.mock('./hooks/useAudioPlayer', () => ({ useAudioPlayer: () => {} }));
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    unobserve() {}
    disconnect() {}
  },
);

afterEach(cleanup);

const passed = { id: 'mine', className: 'wide', style: { margin: 3 } };

test.each([
  ['slider', <Slider key="slider" {...passed} />],
  ['reward', <RewardPlayer key="reward" {...passed} type="star" audio="star.mp3" />],
])('the %s hands on what it does not name, and keeps its own class', (name, widget) => {
  const box = render(widget).container.firstElementChild as HTMLElement;
  expect([box.id, box.className, box.style.margin]).toEqual(['mine', `${name} wide`, '3px']);
  expect(box.getAttributeNames().toSorted()).toEqual(['class', 'id', 'style']);
});

test.each([
  ['toolbar', <Toolbar key="" {...passed} tools={[]} />],
  ['pens-tool', <Pens key="" {...passed} />],
  ['colors-tool', <Colors key="" {...passed} />],
  ['cabinet-tool', <ToolCabinet key="" {...passed} />],
  ['zoom-controller', <ZoomController key="" {...passed} />],
  ['screen-share', <ScreenShare key="" {...passed} onActiveItem={() => {}} />],
  ['video-marquee-list', <VideoMarqueeList key="" {...passed} />],
  ['hands-up-sender', <HandsUpSender key="" {...passed} />],
  ['home', <Home key="" {...passed} />],
  ['home-about', <HomeAbout key="" {...passed} />],
])('so does .%s', (name, widget) => {
  const { container } = render(widget);
  const box = container.firstElementChild as HTMLElement;
  expect([box.id, box.classList.contains(name), box.style.margin]).toEqual(['mine', true, '3px']);
  expect(container.querySelectorAll('.wide')).toHaveLength(1);
});

test('`useMounted` tells late callers that the component has gone', () => {
  const { result, unmount } = renderHook(useMounted);
  const flag = result.current;
  expect(flag.current).toBe(true);
  unmount();
  expect(flag.current).toBe(false);
});
