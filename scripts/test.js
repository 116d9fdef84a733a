import { existsSync, readFileSync, rmSync } from 'node:fs';
import { availableParallelism, loadavg } from 'node:os';
import path from 'node:path';
import { buildAll, checkNode, installPackages, ROOT, run } from './prepare.js';
import { installTestPrograms } from './test-programs.js';

// Every check and every test. A step that passes prints one line; one that fails prints its own log.

/** @type {[name: string, program: string, args: string[]][]} */
const CHECKS = [
  ['types', 'tsc', ['-p', '.']],
  ['types of the worker', 'tsc', ['-p', 'src/infra/sw']],
  ['lint', 'oxlint', ['--type-aware']],
  ['format', 'oxfmt', ['--check']],
  ['unused code', 'knip', []],
];

const CORES = availableParallelism();

/** Others' work, before ours begins. */
const LOAD_BEFORE = loadavg()[0];

/** Pages that draw, play and talk need the machine's time: three lessons at once fill eight cores. */
const LESSONS_AT_ONCE = Math.max(1, Math.min(3, Math.floor(CORES / 2)));

/**
 * One after the other. `npx vitest run --project class` runs one suite alone.
 *
 * @type {[name: string, projects: string[], options: string[]][]}
 */
const SUITES = [
  ['units and services', ['node', 'dom'], []],
  ['units in a browser', ['browser', 'camera'], []],
  ['people in a class', ['class'], [`--maxWorkers=${LESSONS_AT_ONCE}`]],
];

/** One stall hits all files that run at that moment. More failing ones are no accident of timing. */
const MOST_FILES_TO_REPEAT = 8;

const count = { passed: 0, failed: 0, skipped: 0 };
/** Said at the very end, since the end is what one sees of a long log. */
const verdicts = [];

checkNode();
await installPackages();
await installTestPrograms();
await Promise.all([buildAll(), ...CHECKS.map((check) => runCheck(...check))]);
for (const suite of SUITES) await runSuite(...suite);

if (verdicts.length) console.log(`\n${verdicts.join('\n')}`);
const { passed, failed, skipped } = count;
const excuse = verdicts.length && whyTooSlow();
if (excuse)
  console.log(`\n${excuse} What ran out of time may be sound: run it alone, or on an idle machine.`);
console.log(`\n${passed} passed, ${failed} failed${skipped ? `, ${skipped} skipped` : ''}`);
process.exitCode = failed ? 1 : 0;

/** A machine that has no time for the tests makes sound code fail. */
function whyTooSlow() {
  const load = `load ${LOAD_BEFORE.toFixed(1)}, ${CORES} cores`;
  if (LOAD_BEFORE > CORES / 2) return `This machine was busy before the tests began (${load}).`;
  return CORES < 4 && `This machine has few cores for whole classes (${load}).`;
}

function runProgram(name, args) {
  return run(path.join(ROOT, 'node_modules', '.bin', name), args, { quiet: true });
}

function tell(ok, step) {
  console.log(`${ok ? 'ok    ' : 'FAILED'} ${step}`);
}

async function runCheck(name, program, args) {
  const { code, output } = await runProgram(program, args);
  tell(code === 0, name);
  count[code === 0 ? 'passed' : 'failed']++;
  if (code !== 0) verdicts.push(`FAILED ${name}\n${output.trim()}`);
}

async function runSuite(name, projects, options) {
  console.log(`Testing ${name} …`);
  const began = Date.now();
  const selection = projects.map((project) => `--project=${project}`);
  const { tests, failures } = await repeatFailed(await runTests([...selection, ...options]), selection);
  const skipped = tests.filter(({ status }) => status !== 'passed' && status !== 'failed').length;
  const passed = tests.filter(({ status }) => status === 'passed').length;
  count.passed += passed;
  count.skipped += skipped;
  count.failed += failures.length;
  verdicts.push(...failures.map(({ text }) => `FAILED ${text}`));
  tell(!failures.length, `${name}: ${passed} tests in ${Math.round((Date.now() - began) / 1000)} s`);
}

/**
 * Real browsers and real time can fail a sound test on a crowded machine. So a failed file runs once more,
 * alone. What passes then is still named, with its first failure: it is a fault to find, in test or code.
 */
async function repeatFailed(first, selection) {
  const files = [...new Set(first.failures.map(({ file }) => file))];
  if (!files.length || files.length > MOST_FILES_TO_REPEAT || files.includes(undefined)) return first;
  console.log(`Once more, alone: ${files.join(', ')} …`);
  const second = await runTests([...selection, '--maxWorkers=1', ...files]);
  if (!second.failures.length) verdicts.push(...first.failures.map(({ text }) => `UNSTEADY ${text}`));
  const others = first.tests.filter(({ file }) => !files.includes(file));
  return { tests: [...others, ...second.tests], failures: second.failures };
}

async function runTests(args) {
  const report = path.join(ROOT, 'dist', 'test-results.json');
  rmSync(report, { force: true });
  const reporters = ['--reporter=minimal', '--reporter=json', `--outputFile.json=${report}`];
  const { code, output } = await runProgram('vitest', ['run', ...args, ...reporters]);
  if (code !== 0) console.log(output.trim());
  const files = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')).testResults : [];
  const tests = files.flatMap(testsOf);
  const failures = tests.filter(({ status }) => status === 'failed');
  const unhandled = /Unhandled (Error|Rejection)/.test(output);
  if (code !== 0 && (unhandled || !failures.length))
    failures.push({ text: `the run itself, outside any test:\n${output.trim().slice(-2000)}` });
  return { tests, failures };
}

/** A file that fails outside its tests, in an import or a hook, counts as a failed test. */
function testsOf({ name, status, message, assertionResults }) {
  const file = path.relative(ROOT, name);
  const entry = (title, outcome, reason = '') => ({
    file,
    status: outcome,
    text: `${file}: ${title}\n${reason.split('\n').slice(0, 6).join('\n')}`,
  });
  const tests = assertionResults.map((test) => entry(test.fullName, test.status, test.failureMessages?.[0]));
  const failedOutside = status === 'failed' && !tests.some((test) => test.status === 'failed');
  return failedOutside ? [...tests, entry('outside its tests', 'failed', message)] : tests;
}
