/*
 * Holds the player's words in English and Chinese and picks a set by the element's language; `ZH`
 * is typed after `EN`, so a missing key doesn't compile.
 */
import { speaksChinese } from '../display/index';

const EN = {
  play: 'Play',
  pause: 'Pause',
  position: 'Position',
  mute: 'Mute',
  unmute: 'Unmute',
  allowSound: 'Click to hear the sound',
  failed: "This file can't be played. Try again",
};

export type PlayerTexts = typeof EN;

const ZH: PlayerTexts = {
  play: '播放',
  pause: '暂停',
  position: '播放进度',
  mute: '静音',
  unmute: '取消静音',
  allowSound: '点击播放声音',
  failed: '无法播放此文件，点击重试',
};

export const textsAt = (element: Element | null): PlayerTexts => (speaksChinese(element) ? ZH : EN);
