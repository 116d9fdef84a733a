import { render, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { RewardPlayer } from './feedback/RewardPlayer';
import { useMounted } from './index';
import { Slider } from './inputs/Slider';

vi.mock('./hooks/useAudioPlayer', () => ({ useAudioPlayer: () => {} }));
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    unobserve() {}
  },
);

const passed = { id: 'mine', className: 'wide', style: { margin: 3 } };

test.each([
  ['slider', <Slider key="slider" {...passed} />],
  ['reward', <RewardPlayer key="reward" {...passed} type="star" audio="star.mp3" />],
])('the %s hands on what it does not name, and keeps its own class', (name, widget) => {
  const box = render(widget).container.firstElementChild as HTMLElement;
  expect([box.id, box.className, box.style.margin]).toEqual(['mine', `${name} wide`, '3px']);
  expect(box.getAttributeNames().toSorted()).toEqual(['class', 'id', 'style']);
});

test('`useMounted` gives a flag', () => {
  expect(renderHook(useMounted).result.current).toBe(true);
});
