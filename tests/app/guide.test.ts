/*
 * Takes the code blocks out of the embedding guide, writes each into a temporary folder beside the
 * client's type declarations, and runs the TypeScript compiler once over them all. It passes only
 * if the compiler ends with 0 and prints nothing.
 */
import { spawnSync } from 'node:child_process';
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';

/** As in a host page's project that has copied the types beside its code. */
const STRICT = {
  compilerOptions: {
    strict: true,
    noEmit: true,
    jsx: 'react-jsx',
    target: 'es2022',
    module: 'esnext',
    moduleResolution: 'bundler',
    lib: ['es2023', 'dom', 'dom.iterable'],
    types: [],
    paths: { '*': [path.resolve('node_modules/@types/*'), path.resolve('node_modules/*')] },
  },
};

/** What TypeScript's users write at a list that stands by itself. */
const TYPED: [RegExp, string][] = [
  [/const courseWareList =/, "const courseWareList: import('./edu_sdk').CoursewareRecord[] ="],
  [/const extApps =/, "const extApps: import('./edu_sdk').AppPlugin[] ="],
];

it('gives examples that compile in strict TypeScript', () => {
  const { folder, remove } = temporaryFolder();
  onTestFinished(remove);
  const guide = readFileSync('docs/embedding.md', 'utf8');
  const examples = [...guide.matchAll(/```(js|tsx?)\n([^]*?)```/g)].filter(
    // The worker's one line is no part of a page.
    ([, , code]) => !code!.startsWith('importScripts'),
  );
  // Without a lower bound, a guide whose blocks no longer match the pattern would leave nothing to
  // compile and still pass.
  expect(examples.length).toBeGreaterThan(3);
  for (const [index, [, kind, code]] of examples.entries()) {
    const typed = TYPED.reduce((text, [plain, full]) => text.replace(plain, full), code!);
    // The empty export makes each example a module, so two of them may declare the same top-level
    // name. Blocks marked `js` become `.ts` files too and are checked as strictly.
    writeFileSync(path.join(folder, `${index}.${kind === 'tsx' ? 'tsx' : 'ts'}`), `${typed}\nexport {};\n`);
  }
  copyFileSync('public/edu_sdk.d.ts', path.join(folder, 'edu_sdk.d.ts'));
  writeFileSync(path.join(folder, 'tsconfig.json'), JSON.stringify(STRICT));
  const { status, stdout } = spawnSync(path.resolve('node_modules/.bin/tsc'), ['-p', folder], {
    encoding: 'utf8',
  });
  // The compiler prints its errors to stdout, so comparing it shows them when the test fails.
  expect({ status, stdout }).toEqual({ status: 0, stdout: '' });
}, 60_000);
