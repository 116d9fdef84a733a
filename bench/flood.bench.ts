import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { Person } from '../local-services/testing/person';
import { Role } from '../src/wire/rest';
import type { LocalServices } from '../src/wire/settings';
import { withBuiltServices, type BuiltServices } from './built-services';
import { megabytes, peakBytes } from './process-use';
import type { Row } from './row';

const PEOPLE = 10;
const FLOOD_MS = 20_000;
const BETWEEN_LINES_MS = 30;

async function portsOf(address: string): Promise<string[]> {
  const script = await (await fetch(`${address}/settings.js`)).text();
  const { port, cdnPort, reportPort, chunkPort } = JSON.parse(/{.*}/.exec(script)![0]) as LocalServices;
  return [port, cdnPort, reportPort, chunkPort].map(String);
}

/** Ms from the request until the last of the class has the line. */
async function timeOfLine(speaker: Person, people: Person[], message: string): Promise<number> {
  const begin = performance.now();
  const { code, msg } = await speaker.edu('POST', `from/${speaker.uuid}/chat`, { message });
  if (code) throw new Error(msg);
  await Promise.all(people.map((one) => one.until(() => one.heard.at(-1)?.data.message === message)));
  return performance.now() - begin;
}

async function chatUnderFlood({ services, pid }: BuiltServices): Promise<Row[]> {
  const people = [await new Person(services, 'tom', 'class', Role.teacher).join()];
  while (people.length < PEOPLE) people.push(await new Person(services, `s${people.length}`, 'class').join());
  const stranger = spawn(process.execPath, ['bench/flood/stranger.js', ...(await portsOf(services.address))]);
  await once(stranger.stdout, 'data');
  const report = once(stranger.stdout, 'data');
  const times: number[] = [];
  try {
    for (const end = Date.now() + FLOOD_MS; Date.now() < end; await sleep(BETWEEN_LINES_MS)) {
      const speaker = people[times.length % PEOPLE]!;
      times.push(await timeOfLine(speaker, people, `line ${times.length}`));
      await speaker.ask('Ping', {}, 'Pong');
    }
  } finally {
    stranger.stdin.end();
  }
  times.sort((a, b) => a - b);
  const at = (share: number) => `${times[Math.floor((times.length - 1) * share)]!.toFixed(1)} ms`;
  return [
    {
      name: 'chat while every port is flooded, 50th percentile',
      value: at(0.5),
      note: String(await report).trim(),
    },
    { name: 'the same, 99th percentile', value: at(0.99), note: `${times.length} lines; limit 100 ms` },
    { name: 'memory of the services at most', value: megabytes(peakBytes(pid)), note: 'limit 300 MB' },
  ];
}

/** What a class feels of a stranger. */
export default function measure(): Promise<Row[]> {
  return withBuiltServices({ OPEN_TOKENS: 'off' }, chatUnderFlood);
}
