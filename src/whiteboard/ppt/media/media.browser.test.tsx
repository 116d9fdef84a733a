/*
 * Tests playback with real media elements in a browser, mostly with several users on one Stage. A
 * test builds a slide, joins users by name, acts on one screen and compares the players with the
 * state that all share. Expectations are polled where loading or playing takes real time; timers
 * are faked where a test is about who takes over after a silence. Shape 2 of deck-1 is the medium
 * under test throughout, except for the effect's sound.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import filmURL from '../../../../local-services/files/testing/film.mp4?url';
import { film, shape, sound } from '../../../../local-services/files/testing/shapes';
import { trigger } from '../../../../local-services/files/testing/timing';
import toneURL from '../../../../local-services/files/testing/tone.mp3?url';
import { behaviour, click, command, effect, opening, soundOf } from '../animation/testing/effects';
import type { PptState } from '../slide';
import { slideData } from '../slide/testing/slide-data';
import { Stage } from '../slide/testing/stage';
import { formatTime, type RtcClient } from '.';

// Both files last ten seconds.
const resources = { film: filmURL, tone: toneURL };
const FILM = film(2, [40, 40, 480, 270], 'film');
const START = click(command('playFrom(0.0)'));

type Screen = ReturnType<Stage['join']>;

/**
 * Players come in document order, so index 1 is the second medium on the slide.
 */
const playerOf = ({ element }: Screen, index = 0) =>
  element.querySelectorAll<HTMLMediaElement>('video, audio')[index]!;
const running = (...screens: Screen[]) => screens.map((screen) => !playerOf(screen).paused);
/**
 * Joins the shared state and its last actor in one object. Before anything is shared, only `by` is
 * there, and it is undefined.
 */
const sharedOf = ({ state }: Stage) => ({
  ...state.mediaStates?.['deck-1']?.[2],
  by: state.mediaActionUserIds?.['deck-1']?.[2],
});
/**
 * The actor is the teacher, so a student who joins alone follows someone who isn't there.
 */
const stateOf = (playing: boolean, currentTime: number): PptState => ({
  mediaStates: { 'deck-1': { 2: { playing, currentTime } } },
  mediaActionUserIds: { 'deck-1': { 2: 'teacher' } },
});
const quietLogger = () => ({
  debug: vi.fn<() => void>(),
  info: vi.fn<() => void>(),
  warn: vi.fn<() => void>(),
  error: vi.fn<() => void>(),
});

afterEach(() => {
  // Done here, so that a test that fails halfway doesn't leave its fake clock or a spy on the
  // media prototype to the next one.
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('a film is started by a step, paused by a trigger and moved by the bar, on every screen', async () => {
  await page.viewport(960, 540);
  // The trigger sits on the film itself, so a click on it must toggle once, through the sequence,
  // and not a second time through the shape.
  const triggers = [trigger(2, [click(command('togglePause'))])];
  const stage = new Stage(await slideData({ shapes: FILM, steps: [START], triggers }, { resources }));
  const callbacks = { onMediaPlay: vi.fn<() => void>(), onMediaPause: vi.fn<() => void>() };
  const posted = vi.spyOn(window, 'postMessage');
  const [teacher, student] = [stage.join('teacher'), stage.join('student', { callbacks })];
  const began = performance.now();
  teacher.slide.changeStep(1);
  await expect.poll(() => sharedOf(stage).currentTime).toBeGreaterThan(0.5);
  // Bounds how often the time is told: two writes, and one more for each second gone by. After 0.8
  // seconds two are allowed, not three.
  expect(stage.writes.length).toBeLessThanOrEqual(2 + (performance.now() - began) / 1000);
  expect([running(teacher, student), sharedOf(stage).by]).toEqual([[true, true], 'teacher']);

  // Three clicks pause, resume and pause, so the film stands still when the slider is pressed
  // below.
  for (const playing of [false, true, false]) {
    playerOf(teacher).click();
    await expect.poll(() => running(teacher, student)).toEqual([playing, playing]);
    await expect.poll(() => sharedOf(stage)).toMatchObject({ playing, by: 'teacher' });
  }
  // The callbacks are the student's, though the teacher did it all.
  await expect.poll(() => callbacks.onMediaPause).toHaveBeenCalledWith('2', 'video');
  expect(callbacks.onMediaPlay).toHaveBeenCalledWith('2', 'video');
  expect(posted).toHaveBeenCalledWith({ shapeId: '2', mediaType: 'video', action: 'play' }, '*');

  // The bar isn't rendered until the pointer is over the shape.
  await userEvent.hover(playerOf(student));
  const { steps } = stage;
  // The click lands in the middle, at 5 of 10 seconds, hence the 4.5 below. It also starts the
  // paused film and makes the student its actor.
  await page.getByRole('slider').click();
  await expect.poll(() => sharedOf(stage)).toMatchObject({ playing: true, by: 'student' });
  // The click in the bar must not reach the trigger around it.
  expect(stage.steps).toEqual(steps);
  const late = stage.join('late');
  await expect.poll(() => running(teacher, late)).toEqual([true, true]);
  for (const screen of [teacher, late]) expect(playerOf(screen).currentTime).toBeGreaterThan(4.5);

  // Going back before the step that started the film stops it and sets it to 0 for all, and the
  // teacher becomes the actor again.
  teacher.slide.changeStep(-1);
  await expect.poll(() => running(teacher, student, late)).toEqual([false, false, false]);
  expect(sharedOf(stage)).toEqual({ playing: false, currentTime: 0, by: 'teacher' });
});

it.each([
  ['plays on when it is one second behind', true, 3, 2],
  ['seeks when it is two seconds behind', true, 4, 4],
  ['seeks however little when it was paused', false, 2.25, 2.25],
])('a follower %s', async (_name, playing, time, reached) => {
  // Nothing really plays, so the time stands where the last seek put it and can be compared
  // exactly. Each follower joins at 2: a state at 3 leaves it there, one at 4 moves it.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  const stage = new Stage(await slideData({ shapes: FILM }, { resources }), stateOf(playing, 2));
  const student = stage.join('student');
  student.draw({ pptState: stateOf(playing, time) });
  expect(playerOf(student).currentTime).toBe(reached);
});

it('a follower takes over from a controller who has left, and nothing runs after the last one', async () => {
  const stage = new Stage(await slideData({ shapes: FILM }, { resources }), stateOf(true, 1));
  // Only timers are faked; the film itself runs in real time. They are faked before the student
  // joins, so that the count at the end covers all that the player sets.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  const student = stage.join('student');
  // This event comes from the browser, so the fake clock doesn't hold it up.
  await new Promise((resolve) => playerOf(student).addEventListener('playing', resolve));
  await vi.advanceTimersByTimeAsync(3000);
  // After three seconds without a word from the teacher the student still waits; after six he has
  // taken over.
  expect(stage.writes).toEqual([]);
  await vi.advanceTimersByTimeAsync(3000);
  expect(sharedOf(stage)).toMatchObject({ playing: true, by: 'student' });
  // More than one write shows that he goes on telling the time and doesn't just claim the film
  // once.
  expect(stage.writes.length).toBeGreaterThan(1);
  const player = playerOf(student);
  student.leave();
  // No timer is left, and without its src the element no longer holds its download.
  expect([vi.getTimerCount(), player.paused, player.getAttribute('src')]).toEqual([0, true, null]);
});

// In the second case `frozen` may write but has no screen. He is first in turn and stays silent,
// so helper, who is next, starts the film within the five seconds. The student is never among the
// writers and so never leads.
it.each<[string, writers: string[], leader: string | undefined, ms: number]>([
  ['by the teacher, when its last actor has gone', ['teacher', 'helper'], 'teacher', 0],
  ['by the next in turn, when the teacher says nothing', ['frozen', 'helper', 'teacher'], 'helper', 5000],
  ['by nobody, when nobody may write', [], undefined, 5000],
])('a film that its slide starts is started %s', async (_name, writers, leader, ms) => {
  const seen = { mediaStates: { 'deck-1': { 2: { playing: false, currentTime: 3 } } } };
  // The last actor has no screen here. The film is paused, so he doesn't count as telling its time
  // and gets no precedence.
  const state = { ...seen, mediaActionUserIds: { 'deck-1': { 2: 'gone' } } };
  const stage = new Stage(
    await slideData({ shapes: FILM, steps: [opening(command('playFrom(0.0)'))] }, { resources }),
    state,
  );
  // Set before anyone joins, since the slide starts its film on joining.
  stage.writers = writers;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  const screens = ['student', 'teacher', 'helper'].map((name) => stage.join(name));
  await vi.advanceTimersByTimeAsync(ms);
  // One leader is enough to run the film on all three screens; without one, none runs and the
  // actor stays `gone`.
  expect(running(...screens)).toEqual(screens.map(() => leader !== undefined));
  expect(sharedOf(stage)).toMatchObject({ playing: leader !== undefined, by: leader ?? 'gone' });
});

it('of two who press at once, the one whose word came last has it on both screens', async () => {
  const stage = new Stage(await slideData({ shapes: FILM }, { resources }), stateOf(false, 1));
  stage.writers = ['teacher', 'student'];
  const [teacher, student] = [stage.join('teacher'), stage.join('student')];
  // From here on what the users say is held back until deliver, so each acts without knowing of
  // the other.
  stage.holding = true;
  playerOf(teacher).click();
  playerOf(student).click();
  // A click goes by the last rendered view. The frame lets the student's show that the film plays,
  // so that the second click pauses it.
  await new Promise(requestAnimationFrame);
  playerOf(student).click();
  stage.deliver();
  // Last came the student's pause, so it wins over the teacher's start, on her screen too.
  expect([running(teacher, student), sharedOf(stage)]).toMatchObject([
    [false, false],
    { playing: false, by: 'student' },
  ]);
});

it("a film goes on for the others while its controller's browser can't play it, and then she joins them", async () => {
  const stage = new Stage(await slideData({ shapes: FILM, steps: [START] }, { resources }));
  const [teacher, student] = [stage.join('teacher'), stage.join('student')];
  // Positive while the student is ahead of the teacher.
  const apart = () => playerOf(student).currentTime - playerOf(teacher).currentTime;
  const film = new Uint8Array(await (await fetch(filmURL)).arrayBuffer());
  // The first third stays intact and the rest is overwritten, so the film fails on the way and not
  // at once.
  film.fill(7, film.length / 3);
  playerOf(teacher).src = URL.createObjectURL(new Blob([film], { type: 'video/mp4' }));
  // What she asks for anew takes long to come.
  vi.spyOn(playerOf(teacher), 'load').mockReturnValue();
  teacher.slide.changeStep(1);
  await expect.poll(() => playerOf(teacher).error, { timeout: 5000 }).toBeTruthy();
  // She is still the actor, but her error must not pause the film for the student, who gets more
  // than two seconds ahead.
  await expect.poll(apart, { timeout: 8000 }).toBeGreaterThan(2);
  // Setting src loads the file without the mocked load, and the player goes on once it can play.
  playerOf(teacher).src = filmURL;
  await expect.poll(apart).toBeLessThan(1);
  expect(running(teacher, student)).toEqual([true, true]);
});

it('who comes late leaves a film that was paused as it is', async () => {
  const steps = [opening(command('playFrom(0.0)'))];
  const stage = new Stage(await slideData({ shapes: FILM, steps }, { resources }), stateOf(false, 3));
  stage.writers = ['teacher'];
  // The opening step would start the film from 0, but the shared pause at 3 wins, and joining
  // writes nothing.
  const teacher = stage.join('teacher', { comesLate: true });
  expect([running(teacher), playerOf(teacher).currentTime, stage.writes]).toEqual([[false], 3, []]);
});

it('a trimmed film starts and ends at its trims, and only its controller says so', async () => {
  const trim =
    '<p:extLst><p:ext><p14:media r:embed="film"><p14:trim st="3000" end="6500"/></p14:media></p:ext></p:extLst>';
  // `$&` puts the matched closing tag back after the inserted trim.
  const shapes = FILM.replace('</p:nvPr>', `${trim}$&`);
  const stage = new Stage(await slideData({ shapes, steps: [START] }, { resources }));
  const [teacher, student] = [stage.join('teacher'), stage.join('student')];
  teacher.slide.changeStep(1);
  await expect.poll(() => sharedOf(stage).playing).toBe(false);
  // The film starts at 3, where the first trim of 3000 milliseconds ends.
  expect(stage.writes[1]).toMatchObject(stateOf(true, 3));
  // The second trim counts from the end: 10 - 6.5 = 3.5, less the slack of 0.05. The check hangs
  // on timeupdate, which comes in steps, so the film may overshoot; below 9 it still hasn't run to
  // its natural end.
  expect(sharedOf(stage).currentTime).toSatisfy((time: number) => time > 3.4 && time < 9);
  expect(running(teacher, student)).toEqual([false, false]);
  // The student's player reaches the trim as well, but as a follower it keeps that to itself.
  expect(student.adapter.setState).not.toHaveBeenCalled();
});

it('a refused start is reported once, and made up for at the next click without pausing the others', async () => {
  const refusal = new DOMException('no gesture', 'NotAllowedError');
  // Only the first start is refused; later ones reach the real play.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValueOnce(refusal);
  const logger = quietLogger();
  const stage = new Stage(await slideData({ shapes: FILM }, { resources, logger }), stateOf(true, 1));
  const onMediaPlayError = vi.fn<() => void>();
  document.documentElement.lang = 'zh';
  // Restoring the mocks wouldn't reset the language, and the labels of later tests depend on it.
  onTestFinished(() => void (document.documentElement.lang = ''));
  const student = stage.join('student', { callbacks: { onMediaPlayError } });
  await expect.poll(() => student.element.querySelector('img[alt="播放"]')).toBeTruthy();
  // A new state while the refusal lasts must not lead to a second report.
  student.draw({ pptState: stateOf(true, 2) });
  expect(onMediaPlayError.mock.calls).toEqual([['2', 'video', refusal]]);
  expect(logger.error.mock.calls).toEqual([['play video exception: NotAllowedError: no gesture']]);
  playerOf(student).click();
  // The click starts the film on this screen only. Nothing is written, so for the others it is
  // neither paused nor started anew.
  expect([running(student), stage.writes]).toEqual([[true], []]);
  expect(playerOf(student).currentTime).toBeGreaterThanOrEqual(2);
});

it("the end of the host's pause resumes only what was playing", async () => {
  // The sound has no shared state and never plays, so it must still be silent after the pause.
  const shapes = [FILM, sound(3, [600, 40, 64, 64], 'tone')];
  const stage = new Stage(await slideData({ shapes }, { resources }), stateOf(true, 1));
  const onMediaPause = vi.fn<() => void>();
  const teacher = stage.join('teacher', { callbacks: { onMediaPause } });
  teacher.draw({ pausing: true });
  await expect.poll(() => onMediaPause).toHaveBeenCalled();
  // The host's pause stops this player alone; the shared state goes on saying that the film plays.
  expect([running(teacher), sharedOf(stage).playing]).toEqual([[false], true]);
  teacher.draw({ pausing: false });
  expect([playerOf(teacher).paused, playerOf(teacher, 1).paused]).toEqual([false, true]);
});

it("a sound is mixed into the host's call, and stays silent when that fails", async () => {
  const rtcClient = {
    startAudioMixing: vi.fn<RtcClient['startAudioMixing']>(),
    setAudioMixingPosition: vi.fn<() => void>(),
    stopAudioMixing: vi.fn<() => void>(),
  };
  // The mixer reports a failure to the console as well as to the logger.
  vi.spyOn(console, 'error').mockReturnValue();
  const logger = quietLogger();
  const data = await slideData(
    { shapes: sound(2, [0, 0, 64, 64], 'tone') },
    { resources, rtcClient, logger },
  );
  const student = new Stage(data, stateOf(true, 1.5)).join('student');
  // The fifth argument is the mixer's callback; calling it plays the part of the host's client.
  const answer = (code: number) => rtcClient.startAudioMixing.mock.lastCall![4](code, 'busy');
  expect(rtcClient.startAudioMixing).toHaveBeenCalledWith(toneURL, true, false, 1, expect.any(Function));
  // 714 is the one code that means failure, so the player must not start.
  answer(714);
  expect([running(student), logger.error.mock.calls]).toEqual([[false], [['rtc mixing error : busy']]]);
  // A pause and a new start ask for the mix again. The failed one never ran, so this pause stops
  // nothing.
  for (const playing of [false, true]) student.draw({ pptState: stateOf(playing, 1.5) });
  answer(710);
  expect(running(student)).toEqual([true]);
  student.draw({ pptState: stateOf(true, 6) });
  student.leave();
  // Positions are sent only while the mix runs: 1.5 seconds once it has begun, then the seek to 6.
  expect(rtcClient.setAudioMixingPosition.mock.calls).toEqual([[1500], [6000]]);
  // The one stop comes from leaving, which disposes of the player.
  expect(rtcClient.stopAudioMixing).toHaveBeenCalledOnce();
});

it("an effect's sound is heard at its step, not by who joins later, and ends with the slide", async () => {
  // The spy lets the real play through. Its contexts are the way to the elements, which are never
  // put into the page.
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play');
  const steps = [click(effect('emph', behaviour('animRot by="60000"'), { side: soundOf('tone') }))];
  const stage = new Stage(await slideData({ shapes: shape(2, [0, 0, 9, 9]), steps }, { resources }));
  const teacher = stage.join('teacher');
  teacher.slide.changeStep(1);
  stage.deliver();
  stage.join('late');
  const sounds = play.mock.contexts as HTMLAudioElement[];
  // One element in all: the step plays the sound once, and joining late adds none.
  expect(sounds.map(({ paused }) => paused)).toEqual([false]);
  teacher.leave();
  expect(sounds[0]!.paused).toBe(true);
});

it('writes times as minutes and seconds', () => {
  // 75.9 is cut to 75, not rounded; undefined takes the default of 0.
  expect([75.9, 0, undefined, -3, 6000].map((time) => formatTime(time))).toEqual([
    '01:15',
    '00:00',
    '00:00',
    '00:00',
    '100:00',
  ]);
});
