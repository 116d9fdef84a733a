import { spawnSync } from 'node:child_process';
import { expect, it } from 'vitest';

/** Ms. A command that takes the option would run for ever. */
const PATIENCE = 30_000;

it.each([
  ['start', ['--port', '8400'], {}, 'PORT=8400 npm start'],
  // As npm hands on `npm start --port=8400`.
  ['start', [], { npm_config_port: '8400' }, 'PORT=8400 npm start'],
  ['dev', ['--test', '8400'], {}, 'PORT=8400 npm run dev'],
  ['desktop', ['--port=8400'], {}, 'PORT=8400 npm run desktop'],
])('%s refuses %j %j, and says how a port is chosen', (script, options, variables, advice) => {
  const { status, stderr } = spawnSync(process.execPath, [`scripts/${script}.js`, ...options], {
    env: { ...process.env, ...variables },
    encoding: 'utf8',
    timeout: PATIENCE,
  });
  expect({ status, stderr }).toEqual({ status: 1, stderr: expect.stringContaining(advice) });
});
