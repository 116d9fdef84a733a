/*
 * Runs the import rule without a linter: a hand-made context and one import node go in, and any
 * report counts as a refusal.
 */
import { expect, test } from 'vitest';
import layers from './layers.js';

interface Import {
  source: { value: string };
  importKind?: 'type';
}

function isRefused(file: string, source: string, kind?: 'type'): boolean {
  const complaints: unknown[] = [];
  // With the root as cwd, the rule sees the table's own path, such as src/app/a.ts.
  const context = { cwd: '/', filename: `/${file}`, report: (found: unknown) => complaints.push(found) };
  const rule = layers.rules.downwards.create(context) as { ImportDeclaration(node: Import): void };
  rule.ImportDeclaration({ source: { value: source }, importKind: kind });
  return complaints.length > 0;
}

// In the last case '..' leads to src/whiteboard, the library's top: rank 7, above display's 4, so
// it is refused.
test.each([
  ['src/app/a.ts', '../stores', false],
  ['src/stores/a.ts', '../app/pages', true],
  ['src/ui-kit/a.ts', '../stores', true],
  ['src/messaging/a.ts', '../whiteboard', true],
  ['src/app/a.ts', '../../local-services/main', true],
  ['shell/engine/a.ts', '../../src/webrtc-client', false],
  ['src/stores/a.ts', '../../shell/engine', true],
  ['src/webrtc-client/transport/a.ts', '../media', false],
  ['src/webrtc-client/media/a.ts', '../transport', true],
  ['src/whiteboard/display/a.ts', '..', true],
])('%s importing %s is refused: %s', (file, source, refused) => {
  expect(isRefused(file, source)).toBe(refused);
  // Types obey the same order.
  expect(isRefused(file, source, 'type')).toBe(refused);
});
