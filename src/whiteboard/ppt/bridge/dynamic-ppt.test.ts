/*
 * Checks the bridge between the room's global state and the slides on screen, with a stub in place
 * of the renderer. Tests of the bridge build it with `setUp`, may register views that log each
 * call as a string, then feed in global state, steps or writes and compare the outcome. Others
 * check how slide addresses are parsed. Waiting runs on fake timers, and the age of a film's time
 * on an injected `now`.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { GlobalState } from '../../sync/model/index';
import type { loadPPT } from '../document';
import type { PptState } from '../slide';
import { createDynamicPpt, type DynamicPptDelegate, type DynamicPptOptions } from './dynamic-ppt';
import type { PptRenderer } from './slide-loader';
import { SlideUrl } from './slide-url';

// Keeps the stubbed `LOCAL_SERVICES` and the fake clock from leaking into the next test.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * Addresses count pages from 1, the record's `pageIndex` from 0: `address(2)` belongs to
 * `pageIndex: 1`.
 */
const address = (page: number, host = 'localhost:8301') => `pptx://${host}/dynamicConvert/deck/${page}.slide`;

/** A bridge in a room that shows page 2 and hands every write back at once. */
function setUp(options: Partial<DynamicPptOptions> = {}) {
  const loadSlide = vi.fn<(index: number) => Promise<object>>(async (index) => ({
    index,
    resourceLoader: { pictureURLs: () => [] },
  }));
  const loadDeck = vi.fn<(...args: Parameters<typeof loadPPT>) => Promise<object>>(async () => ({
    loadSlide,
  }));
  const turns: string[] = [];
  const bridge = createDynamicPpt(
    {
      observerId: 1,
      // The written part is taken as the whole global state, so keys that it lacks are gone
      // afterwards. A test where keys must live side by side merges them itself.
      globalStateUpdater: (partial: GlobalState) => bridge.setGlobalState(partial),
      getShownAddress: () => address(2),
      pptHandler: {
        onPageToNext: () => turns.push('next'),
        onPageToPrev: () => turns.push('previous'),
        onPageJumpTo: () => turns.push('jump'),
      },
      ...options,
    },
    { loadPPT: loadDeck } as unknown as PptRenderer,
  );
  /** Gives what the new view is told. */
  const show = (page: number, onStep?: () => void) => {
    const heard: string[] = [];
    // `isLoading` is left out, so the bridge treats the view as ready and gives it steps at once.
    const view: DynamicPptDelegate = {
      moveSlideStep: (delta) => (heard.push(`step ${delta}`), onStep?.()),
      onSliderStateUpdate: () => heard.push('state'),
      onSliderObserverIdUpdate: (id) => heard.push(`user ${id}`),
      onSlideReady: () => heard.push('ready'),
      onSlideFailed: () => heard.push('failed'),
      replayPause: (paused) => heard.push(`paused ${paused}`),
      showAnew: () => heard.push('anew'),
    };
    bridge.addDynamicPptDelegate(SlideUrl.parse(address(page))!, view);
    return heard;
  };
  return { bridge, adapter: bridge.slideStateAdapter, show, turns, loadDeck, loadSlide };
}

// Only the listed parts are compared. Page 3 gives index 2; scheme and extension may be in
// capitals, and a closing slash or a query does no harm. Without `dynamicConvert`, the folder
// before the file is the deck. A host listed as legacy is replaced.
it.each([
  [
    'pptx://cdn.example/p/dynamicConvert/D-1/3.slide',
    { uuid: 'D-1', index: 2, directoryPath: '/p/dynamicConvert/' },
  ],
  [
    'PPTX://cdn.example/p/dynamicConvert/D-1/12.SLIDE/',
    { host: 'cdn.example', index: 11, customPath: '/p/' },
  ],
  ['pptx://cdn.example/deck/1.xml?v=2', { uuid: 'deck', index: 0, customPath: '/' }],
  ['pptx://former.example/dynamicConvert/deck/1.slide', { host: 'localhost:8301' }],
])('reads the address %s', (text, parts) => {
  vi.stubGlobal('LOCAL_SERVICES', { legacyConversionHosts: ['former.example'] });
  expect(SlideUrl.parse(text)).toMatchObject(parts);
});

it.each([
  '',
  'https://cdn.example/deck/3.slide',
  'pptx://cdn.example/3.slide',
  'pptx://cdn.example/deck/x.slide',
])('takes "%s" for no slide', (text) => expect(SlideUrl.parse(text)).toBeUndefined());

// Each path has 900,000 characters and comes close to a slide address without being one. A parser
// whose time grew with the square of the length would need some 8 × 10^11 steps and run into the
// timeout.
it('reads an address of any length at once', { timeout: 5000 }, () => {
  for (const path of ['a'.repeat(900_000), 'a/1'.repeat(300_000), `a/${'1'.repeat(900_000)}`])
    expect(SlideUrl.parse(`pptx://h/${path}`)).toBeUndefined();
});

it('gives a step to one view of the slide that the record points at, or else to the first', () => {
  const { bridge, show } = setUp({ userPayload: { userId: 7 } });
  const views = [show(1), show(2), show(2)];
  bridge.setGlobalState({ __pptState: { uuid: 'deck', pageIndex: 1 } });
  bridge.moveStep(1);
  // With no record, the step goes to the first registered view, though that one shows page 1 and
  // the board page 2.
  bridge.setGlobalState({});
  bridge.moveStep(-1);
  expect(views).toEqual([['step -1'], ['state', 'step 1'], ['state']]);
  // The payload's id 7 wins over the observer number 9.
  bridge.updateObserverId(9);
  bridge.replayPasue(true);
  expect(views[2]).toEqual(['state', 'user 7', 'paused true']);
});

it.each([
  ['are taken in their order when it has come', () => {}, ['step 1', 'step -1', 'step 1']],
  ['are dropped when the page was left meanwhile', (shown: { page: number }) => (shown.page = 3), []],
  ['are dropped when it takes very long', () => void vi.advanceTimersByTime(60_000), []],
])('steps that come before their slide %s', async (_name, meanwhile, taken) => {
  vi.useFakeTimers();
  const shown = { page: 2 };
  const { bridge, show } = setUp({ getShownAddress: () => address(shown.page) });
  // The record is needed here: with neither record nor view, `moveStep` only warns and drops the
  // step.
  bridge.setGlobalState({ __pptState: { uuid: 'deck', pageIndex: 1 } });
  for (const delta of [1, -1, 1]) bridge.moveStep(delta);
  meanwhile(shown);
  const heard = show(2);
  bridge.resumeSteps();
  await vi.runAllTimersAsync();
  expect(heard).toEqual(taken);
});

it("keeps both a step and a film's time that cross, and no time beyond the film's pause", () => {
  const film = (playing: boolean, currentTime: number): PptState => ({
    mediaStates: { 'deck-1': { 3: { playing, currentTime } } },
    mediaActionUserIds: { 'deck-1': { 3: '1' } },
  });
  const step: PptState = { 'deck-1': { sequenceSteps: { main: 1 } } };
  let shared: GlobalState = {};
  const sent: GlobalState[] = [];
  const [ann, bob] = [1, 2].map((observerId) =>
    setUp({ observerId, globalStateUpdater: (partial) => void sent.push(partial) }),
  );
  const deliver = () => {
    // `Object.assign` also copies keys whose value is undefined, which is how the removal of a
    // film's time reaches both bridges.
    shared = Object.assign({}, shared, ...sent.splice(0)) as GlobalState;
    for (const { bridge } of [ann!, bob!]) bridge.setGlobalState(shared);
    return bob!.bridge.getPptState();
  };
  ann!.adapter.setState('deck', 1, film(true, 0));
  deliver();
  bob!.adapter.setState('deck', 1, step);
  // The time goes under its own key, `__pptMediaTime/deck-1/3`. As part of the record it would
  // carry along the older copy that `ann` holds, and undo the step from `bob`.
  ann!.adapter.setMediaTime('deck', 1, '3', 5);
  expect(deliver()).toMatchObject({ ...step, ...film(true, 5) });
  // The pause at 6 removes the stored time 5; were it left, the film started again at 0 would be
  // read at 5.
  for (const state of [film(false, 6), film(true, 0)]) {
    ann!.adapter.setState('deck', 1, state);
    expect(deliver()).toMatchObject(state);
  }
});

it('takes from a slide that was left only where its film has stopped', () => {
  const { bridge, adapter } = setUp();
  const [running, stopped] = [true, false].map((playing) => ({ 3: { playing, currentTime: 4 } }));
  const now: PptState = { uuid: 'deck', pageIndex: 1, mediaStates: { 'deck-0': running, 'deck-1': running } };
  bridge.setGlobalState({ __pptState: now });
  // The board shows index 1, so from this write for index 0 only the stopped film is taken; its
  // `pageIndex` and `deck-1` are ignored.
  adapter.setState('deck', 0, { pageIndex: 0, 'deck-1': {}, mediaStates: { 'deck-0': stopped } });
  expect(bridge.getPptState()).toEqual({ ...now, mediaStates: { 'deck-0': stopped, 'deck-1': running } });
});

// A time counts as fresh for 2500 ms. At 2000 it is 1000 ms old and stays 5 s; at 11,000 it is
// 10,000 ms old, so 10 s are added, giving 15.
it.each<[string, Partial<DynamicPptOptions>, time: number]>([
  ['tells a film that runs where its user has said last', { now: () => 2000 }, 5],
  ['tells a film whose user has lost his line where it must be by now', { now: () => 11_000 }, 15],
])('%s', (_name, options, currentTime) => {
  const { bridge } = setUp(options);
  const time = { slide: 'deck-1', shapeId: '3', userId: 'ann', currentTime: 5, at: 1000 };
  const __pptState: PptState = {
    mediaStates: { 'deck-1': { 3: { playing: true, currentTime: 0 } } },
    mediaActionUserIds: { 'deck-1': { 3: 'ann' } },
  };
  bridge.setGlobalState({ __pptState, '__pptMediaTime/deck-1/3': time });
  expect(bridge.getPptState()?.mediaStates?.['deck-1']?.[3]).toEqual({ playing: true, currentTime });
  // A film that nobody has stopped rests when its page comes again.
  const turned = bridge.globalStateWith({ uuid: 'deck', pageIndex: 1 }).__pptState as PptState;
  // No view is registered, so the bridge takes the slide as coming and stops its film at the
  // position just computed.
  expect(turned.mediaStates?.['deck-1']?.[3]).toEqual({ playing: false, currentTime });
});

it('knows who may write, the teacher first, and which slide the class has open already', () => {
  const page = { shown: 2 };
  const member = (memberId: number, payload: unknown) => ({
    memberId,
    information: { id: '', session: '', payload },
  });
  const { bridge, adapter, show } = setUp({
    getShownAddress: () => address(page.shown),
    getMembers: () => [
      member(1, { userId: 'amy' }),
      member(2, { userId: { toString: 1 } }),
      member(3, { userId: 'tom' }),
    ],
    getBroadcasterId: () => 3,
  });
  // Member 2 has an object for `userId` on which `String` would throw, so the member number is
  // used. The sort is stable: behind the broadcaster the others keep their order.
  expect(adapter.getWriters()).toEqual(['tom', 'amy', '2']);
  bridge.setDisableInteractive(true);
  expect(adapter.getWriters()).toEqual([]);
  const isLate = () => bridge.hasOpened(SlideUrl.parse(address(page.shown))!);
  // True before any view exists, because the constructor notes the page then shown. Page 3 differs
  // from it until `show(3)` registers a view.
  expect(isLate()).toBe(true);
  page.shown = 3;
  expect(isLate()).toBe(false);
  show(3);
  expect(isLate()).toBe(true);
});

it("lets a slide without input neither write nor turn pages, but for the room's own steps", () => {
  const { bridge, adapter, show, turns } = setUp();
  const act = () => {
    adapter.setState('deck', 1, { disableAutoPlay: true });
    adapter.onPageToNext();
  };
  show(2, act);
  bridge.setDisableInteractive(true);
  act();
  expect([bridge.getPptState(), turns]).toEqual([undefined, []]);
  // The bridge runs a step inside `adapter.command`, so what `act` does during it passes although
  // input is disabled.
  bridge.moveStep(1);
  expect([bridge.getPptState(), turns]).toEqual([
    { uuid: 'deck', pageIndex: 1, disableAutoPlay: true },
    ['next'],
  ]);
});

it('loads again after a deck that never answers and after a slide that fails, and then no more', async () => {
  vi.useFakeTimers();
  const { bridge, show, loadDeck, loadSlide } = setUp();
  loadDeck.mockReturnValueOnce(new Promise(() => {}));
  loadSlide.mockRejectedValueOnce(new Error('cut'));
  const heard = show(2);
  // Round 1 ends with the deck given up, round 2 with the rejected slide, round 3 with the slide
  // ready. Each round asks twice, yet both loaders count two calls in all: a second ask starts no
  // further load, and round 3 uses the deck from round 2.
  for (let round = 0; round < 3; round++) {
    expect([bridge.getPptSildeDefinition(address(2)), bridge.getPptSildeDefinition(address(2))]).toEqual([
      undefined,
      undefined,
    ]);
    await vi.runAllTimersAsync();
  }
  expect(heard).toEqual(['failed', 'failed', 'ready']);
  expect(bridge.getPptSildeDefinition(address(2))?.data.index).toBe(1);
  expect([loadDeck.mock.calls.length, loadSlide.mock.calls.length]).toEqual([2, 2]);
});

// The local host is fetched over http, the other over https. The page's file name is cut off,
// which leaves the deck's folder.
it.each([
  ['localhost:8301', 'http://localhost:8301/dynamicConvert/deck'],
  ['cdn.example', 'https://cdn.example/dynamicConvert/deck'],
])('fetches a deck of %s from %s', async (host, url) => {
  const { bridge, loadDeck } = setUp();
  await bridge.loader.load(SlideUrl.parse(address(1, host))!);
  expect(loadDeck.mock.calls[0]![0]).toBe(url);
});
