import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ClassroomRoot, OrvanaCSSBasement, VideoMarqueeList, VideoPlayer, type VideoPlayerProps } from '..';

afterEach(cleanup);

const row = (videoStreamList: VideoPlayerProps[], onSendStar?: (uid: string | number) => void) => (
  <ClassroomRoot style={{ width: 600 }}>
    <OrvanaCSSBasement />
    <VideoMarqueeList videoStreamList={videoStreamList} onSendStar={onSendStar} />
  </ClassroomRoot>
);
const users = (count: number) =>
  Array.from({ length: count }, (_, index): VideoPlayerProps => ({
    uid: `u${index}`,
    username: `u${index}`,
  }));

it('offers to scroll as soon as the tiles no longer fit', async () => {
  const { container, rerender } = render(row(users(2)));
  const next = page.getByRole('button', { name: 'More students' });
  await expect.element(next).not.toBeInTheDocument();
  rerender(row(users(9)));
  await userEvent.click(next);
  const strip = container.querySelector('.video-strip')!;
  const width = strip.firstElementChild!.clientWidth;
  await expect.poll(() => Math.round(strip.scrollLeft)).toBe(width);
});

it('draws only the tile whose voice changed', () => {
  const draw = vi.fn<(name: string) => void>();
  const View = ({ name }: { name: string }) => {
    draw(name);
    return null;
  };
  const speaking = (volume: number) =>
    row(
      users(50).map((user, index) => ({
        ...user,
        micEnabled: true,
        micVolume: index === 7 ? volume : 0,
        children: [<View key="view" name={String(user.uid)} />, null],
      })),
      () => {},
    );
  const { rerender } = render(speaking(0.1));
  draw.mockClear();
  rerender(speaking(0.5));
  expect(draw.mock.calls).toEqual([['u7']]);
});

it('shows the reward when the stars of the same user rise, once for each rise', () => {
  const { container, rerender } = render(<VideoPlayer uid={1} stars={0} />);
  const show = (uid: string | number, stars: number) => {
    rerender(<VideoPlayer uid={uid} stars={stars} />);
    return container.querySelectorAll('.reward').length;
  };
  expect(show('1', 1)).toBe(1);
  expect(show(1, 4)).toBe(2);
  expect(show(1, 4)).toBe(2);
  expect(show(1, 2)).toBe(2);
  expect(show(2, 9)).toBe(2);
});

it.each<[string, VideoPlayerProps, string[]]>([
  ['a student', {}, ['open microphone', 'open camera']],
  [
    'a host',
    { isHost: true, micEnabled: true, whiteboardGranted: true },
    ['close microphone', 'open camera', 'Close Podium', 'close whiteboard', 'star'],
  ],
  [
    'a host of a one to one class',
    { isHost: true, hideOffPodium: true, hideStars: true, hideBoardGranted: true },
    ['open microphone', 'open camera'],
  ],
  ['nobody', { isHost: true, hideControl: true }, []],
])('offers %s the right tools under the pointer', async (_, props, labels) => {
  render(
    <ClassroomRoot>
      <VideoPlayer {...props} username="amy" style={{ width: 144, height: 144 }} />
    </ClassroomRoot>,
  );
  await userEvent.hover(page.getByRole('group', { name: 'amy' }));
  await expect.poll(() => document.querySelector('.tile-tools')).not.toBeNull();
  const tools = page.getByRole('button').elements();
  expect(tools.map((tool) => tool.getAttribute('aria-label'))).toEqual(labels);
});

it('names the user of the tile in what a tool reports, by keyboard too', async () => {
  const send = vi.fn<(uid: string | number) => void>();
  render(row([{ uid: 'amy2', username: 'amy', isHost: true }], send));
  page.getByRole('group', { name: 'amy' }).element().focus();
  await userEvent.keyboard('{Enter}');
  await userEvent.click(page.getByRole('button', { name: 'star' }));
  expect(send.mock.calls).toEqual([['amy2']]);
});

it('takes open tools away with their user: the next tile would inherit them', async () => {
  const { rerender } = render(row(users(2)));
  page.getByRole('group', { name: 'u0' }).element().focus();
  await userEvent.keyboard('{Enter}');
  const tool = page.getByRole('button', { name: 'open camera' });
  await expect.element(tool).toBeVisible();
  rerender(row(users(2).slice(1)));
  await expect.element(tool).not.toBeInTheDocument();
});
