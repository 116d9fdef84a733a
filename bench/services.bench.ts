import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createHost } from '../local-services/host';
import { readSettings } from '../local-services/settings';
import { Person } from '../local-services/testing/person';
import { Role } from '../src/wire/rest';
import type { Row } from './row';

const PEOPLE = 50;
const CHANGES = 300;

/** In a process of its own, so that the people's work isn't measured with it. */
const SERVICES = `
  import { start } from './dist/services/main.js';
  import { readSettings } from './dist/services/settings.js';
  const { address } = await start(readSettings(process.env));
  console.log(address);
`;

async function startServices(folder: string) {
  const env = { PORT: '0', REPORT_PORT: '0', DATA_DIR: folder };
  const child = spawn(process.execPath, ['--input-type=module', '-e', SERVICES], {
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [line] = (await once(child.stdout, 'data')) as [Buffer];
  return { child, services: { address: line.toString().trim(), host: createHost(readSettings(env)) } };
}

/** Ms from the request to each person's message. */
async function measureChange(teacher: Person, people: Person[], muteChat: number): Promise<number[]> {
  const begin = performance.now();
  const arrivals = people.map(({ socket }) => once(socket!, 'message').then(() => performance.now() - begin));
  await teacher.edu('PUT', 'mute', { muteChat });
  return Promise.all(arrivals);
}

const at = (sorted: number[], share: number) =>
  `${sorted[Math.floor((sorted.length - 1) * share)]!.toFixed(1)} ms`;

/** How fast a change of the class reaches everybody in it. */
export default async function measure(): Promise<Row[]> {
  const folder = mkdtempSync(path.join(tmpdir(), 'classroom-bench-'));
  const { child, services } = await startServices(folder);
  try {
    const teacher = await new Person(services, 'tom', 'bench', Role.teacher).join();
    const people = [teacher];
    while (people.length < PEOPLE)
      people.push(await new Person(services, `student${people.length}`, 'bench').join());
    // What the last one's entry sent is still on its way.
    await Promise.all(people.slice(0, -1).map((person) => person.hear(1 + (PEOPLE - 1) * 2)));
    const times: number[] = [];
    for (let i = 0; i < CHANGES; i++) times.push(...(await measureChange(teacher, people, i % 2)));
    times.sort((a, b) => a - b);
    const note = `${PEOPLE} people in a room, ${CHANGES} changes`;
    return [
      { name: 'REST change to push received, 50th percentile', value: at(times, 0.5), note },
      { name: 'REST change to push received, 99th percentile', value: at(times, 0.99), note },
    ];
  } finally {
    child.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}
