import { compareShallow, reaction } from 'mobx';
import { useEffect, useState } from 'react';
import { reloadUntilItComes } from '../../base/missing-files';
import type { PluginImplement } from '../display/index';
import { Follower, type PlayerView } from './follower';

/** Ms between two looks at the element: often enough for its bar to move evenly. */
const LOOK_MS = 250;

/** What the element tells that shouldn't wait for the next look. */
const NEWS = ['loadedmetadata', 'error', 'ended'];

export interface Following {
  view: PlayerView;
  /** Does something with the follower, and shows what came of it. */
  act(step: (follower: Follower) => void): void;
}

export function useFollower(element: HTMLMediaElement | null, plugin: PluginImplement) {
  const [following, setFollowing] = useState<Following>();
  useEffect(() => {
    if (!element) return undefined;
    const follower = new Follower(element, plugin);
    const act: Following['act'] = (step) => {
      step(follower);
      look();
    };
    const look = () => {
      follower.follow();
      const { view } = follower;
      setFollowing((old) => (old?.act === act && compareShallow(old.view, view) ? old : { view, act }));
    };
    const gone = new AbortController();
    const { signal } = gone;
    for (const name of NEWS) element.addEventListener(name, look, { signal });
    reloadUntilItComes(element, signal, () => follower.reload());
    // Any click in the page lifts the browser's refusal, not only one on the player.
    window.addEventListener('click', () => follower.allowSound(), { signal, capture: true });
    reaction(() => plugin.attributes, look, { signal, fireImmediately: true });
    // A replay's pause, seek and start can't wait for the next look: the film would be seen to jump.
    let wasPlaying = plugin.isPlaying;
    const stopHearingReplay = plugin.onPlayerState(() => {
      if (!wasPlaying || !plugin.isPlaying) look();
      wasPlaying = plugin.isPlaying;
    });
    const timer = setInterval(look, LOOK_MS);
    return () => {
      stopHearingReplay();
      clearInterval(timer);
      gone.abort();
      element.pause();
    };
  }, [element, plugin]);
  return following;
}
