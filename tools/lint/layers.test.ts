import { expect, test } from 'vitest';
import layers from './layers.js';

interface Import {
  source: { value: string };
  importKind?: 'type';
}

function isRefused(file: string, source: string, kind?: 'type'): boolean {
  const complaints: unknown[] = [];
  const context = { cwd: '/', filename: `/${file}`, report: (found: unknown) => complaints.push(found) };
  const rule = layers.rules.downwards.create(context) as { ImportDeclaration(node: Import): void };
  rule.ImportDeclaration({ source: { value: source }, importKind: kind });
  return complaints.length > 0;
}

test.each([
  ['src/app/a.ts', '../stores', false, false],
  ['src/stores/a.ts', '../app/pages', true, true],
  ['src/ui-kit/a.ts', '../stores', true, true],
  ['src/messaging/a.ts', '../whiteboard', true, true],
  ['src/app/a.ts', '../../local-services/main', true, true],
  ['shell/engine/a.ts', '../../src/webrtc-client', false, false],
  ['src/stores/a.ts', '../../shell/engine', true, true],
  ['src/webrtc-client/transport/a.ts', '../media', false, false],
  ['src/webrtc-client/media/a.ts', '../transport', true, false],
  ['src/whiteboard/display/a.ts', '..', true, false],
])('%s importing %s is refused: %s, its types: %s', (file, source, refused, typesRefused) => {
  expect(isRefused(file, source)).toBe(refused);
  expect(isRefused(file, source, 'type')).toBe(typesRefused);
});
