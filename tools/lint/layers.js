import path from 'node:path';

/**
 * Who may import whom. Lower layers first; a file may import its own layer and anything below it.
 * Layers that stand in one inner list are neighbours: they don't know each other.
 * This holds for types too: a layer that needs something of a higher one says so in an interface of its own.
 */
const LAYERS = [
  ['src/wire'],
  ['src/base'],
  ['src/messaging', 'src/webrtc-client', 'src/whiteboard', 'local-services'],
  ['src/session-core'],
  ['src/services', 'shell'],
  ['src/stores', 'src/ui-kit', 'src/infra/sw'],
  ['src/app'],
  ['src/infra/api'],
  ['src'],
];

/** Programs of their own: what a page loads must not hold them. */
const PROGRAMS = ['local-services', 'shell', 'src/infra/sw'];

/** The order inside the libraries. What stands in none of these folders is the library's top. */
const INNER = {
  'src/messaging': ['foundation', 'connection', 'session', 'channels', 'peers', 'attributes', 'files'],
  'src/webrtc-client': [
    'foundation',
    'media',
    'signalling/access',
    'transport',
    'signalling/gateway',
    'signalling/workers',
    'client',
  ],
  'src/whiteboard': ['primitives', 'conversion', 'sync/engine', 'sync/model', 'display', 'ppt', 'sync/room'],
};

const within = (file, folder) =>
  file === folder || file.startsWith(`${folder}/`) || file.startsWith(`${folder}.`);

function placeOf(file) {
  for (let rank = 0; rank < LAYERS.length; rank++) {
    const layer = LAYERS[rank].find((folder) => within(file, folder));
    if (layer) return { layer, rank };
  }
  return null;
}

function innerRank(layer, file) {
  const order = INNER[layer];
  const rank = order.findIndex((part) => within(file, `${layer}/${part}`));
  return rank < 0 ? order.length : rank;
}

function complaint(from, to) {
  const a = placeOf(from);
  const b = placeOf(to);
  if (!a || !b) return null;
  if (a.layer !== b.layer) {
    if (b.rank < a.rank && !PROGRAMS.includes(b.layer)) return null;
    return `${a.layer} must not import ${b.layer}: layers import downwards only (tools/lint/layers.js)`;
  }
  if (!INNER[a.layer] || innerRank(a.layer, to) <= innerRank(a.layer, from)) return null;
  return `${from} stands below ${to}: inside ${a.layer} the order is ${INNER[a.layer].join(', ')}`;
}

const downwards = {
  create(context) {
    const root = context.cwd ?? process.cwd();
    const from = path.relative(root, context.filename).replaceAll(path.sep, '/');
    // A test, and what stages its cases, may reach for whatever it needs.
    if (/\.test\.tsx?$|\/testing\//.test(from)) return {};
    const check = (node) => {
      const source = node.source?.value;
      if (typeof source !== 'string' || !source.startsWith('.')) return;
      const message = complaint(from, path.posix.join(path.posix.dirname(from), source));
      if (message) context.report({ node, message });
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

export default { meta: { name: 'layers' }, rules: { downwards } };
