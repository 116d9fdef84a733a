/*
 * Runs the conversion's polling loop against scripted answers and checks which callbacks are heard
 * and how the wait ends. `follow` puts a stub in the place of `fetch`, starts a task and lets fake
 * timers carry it to its end. A rejection comes back as its message, so good and bad ends are
 * compared in the same way.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ConversionStatus } from '../../wire/conversion';
import { createPPTTask, PPTKind } from './task';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

type Answer = () => Response;

const PAGE = {
  width: 960,
  height: 540,
  conversionFileUrl: 'pptx://cdn/dynamicConvert/t/1.slide',
  preview: '',
};

const says =
  (status: ConversionStatus['status'], convertedPercentage: number, reason = ''): Answer =>
  () => {
    const progress = {
      totalPageSize: 1,
      convertedPageSize: 0,
      convertedPercentage,
      convertedFileList: [PAGE],
    };
    return Response.json({ uuid: 't', status, reason, progress } satisfies ConversionStatus);
  };

const cutLine: Answer = () => {
  throw new TypeError('Failed to fetch');
};

/** The last answer is given for ever. */
async function follow(answers: Answer[], signal?: AbortSignal) {
  vi.stubGlobal('fetch', async () => (answers.length > 1 ? answers.shift()! : answers[0]!)());
  const heard: unknown[] = [];
  const end = createPPTTask({
    uuid: 't',
    kind: PPTKind.Dynamic,
    taskToken: 'token',
    signal,
    callbacks: {
      onProgressUpdated: ({ convertedPercentage }) => heard.push(convertedPercentage),
      onTaskFail: () => heard.push('failed'),
      onTaskSuccess: () => heard.push('done'),
    },
  })
    .checkUtilGet()
    .catch((error: Error) => error.message);
  // The pauses between questions are fake timers, so even the standstill, 30 minutes at one
  // question a second, passes without real waiting.
  await vi.runAllTimersAsync();
  return { heard, end: await end };
}

// The cut line and the 502 page both count as no answer and leave the last progress as it was. The
// second 50 therefore equals the first and isn't reported again.
it('reports from 0 to 1, and lives through a short outage', async () => {
  const gateway = () => new Response('<h1>Bad gateway</h1>', { status: 502 });
  const half = says('converting', 50);
  expect(
    await follow([says('waiting', 0), half, cutLine, gateway, half, says('finished', 100)]),
  ).toMatchObject({
    heard: [0, 0.5, 1, 'done'],
    end: {
      uuid: 't',
      scenes: [{ name: '1', ppt: { src: PAGE.conversionFileUrl, width: 960, height: 540 } }],
    },
  });
});

it.each<[string, Answer]>([
  ['The file is damaged.', says('failed', 0, 'The file is damaged.')],
  ['The connection was lost during the conversion', cutLine],
  ['The service no longer knows this conversion', () => new Response('{}', { status: 404 })],
  ['The conversion stands still', says('converting', 50)],
])('ends with "%s"', async (end, last) => {
  expect(await follow([says('converting', 50), last])).toEqual({ heard: [0.5, 'failed'], end });
});

// Questions go out at 0 and 1000 ms. The abort at 1500 ms cuts the second pause short, and its
// reason becomes the rejection, without a call of `onTaskFail`.
it('stops asking when its caller gives up', async () => {
  const caller = new AbortController();
  setTimeout(() => caller.abort(new Error('given up')), 1500);
  expect(await follow([says('converting', 50)], caller.signal)).toEqual({ heard: [0.5], end: 'given up' });
});
