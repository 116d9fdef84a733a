/*
 * Exercises the engine's toolkit on a small synced model, a Pad that holds Notes, written with
 * accessors and declared by hand. open() builds an image whose trigger is the Pad, and its act()
 * stores a function in the shared variable work and calls the synced method run, so that the
 * function runs inside an action. The cases set own calls against frames of another member, then
 * compare what the model, a later snapshot or serialised text shows. The last group checks small
 * helpers that need no model.
 */
import { autorun } from 'mobx';
import { describe, expect, it } from 'vitest';
import type { BoardFrame } from '../../../../wire/board';
import {
  __context,
  AccessUpdaterKind,
  BasePilvoBuffer,
  carryObject,
  contextStack,
  copyValueAndFreeze,
  createFrameSerialization,
  createLibrary,
  createSnapshotManager,
  Environment,
  formatOf,
  getKindWithAccessUpdaterBuffer,
  idGeneratorWithFrame,
  ImageFactory,
  PilvoVersion,
  ProxyKey,
  transient,
  valueWithDefault,
  wrapObject,
  type Member,
} from '../index';
import type { SnapshotFrame } from '../model-image';

const {
  baseClass,
  caller,
  creator,
  declareClass,
  getter,
  remover,
  setter,
  unwrapper,
  wrapper,
  wrapSuperClass,
} = __context('module');

/** A model that is written with the toolkit alone. */
class Note extends baseClass() {
  /**
   * With declare no code is emitted for the field. A real field definition could put an own
   * property on the instance and hide the synced accessor.
   */
  declare text: string | undefined;
  declare measured: number | undefined;
}

class Pad extends wrapSuperClass(Note) {
  declare notes: Note[];
  declare marks: Record<string, number>;

  constructor() {
    super();
    setter(this as Pad, 'notes', creator([]));
    setter(this as Pad, 'marks', creator({ a: 1 }));
  }

  add(text: string): Note {
    const note = wrapper(new Note());
    setter(note, 'text', text);
    // The push goes through the wrapped field, which turns it into a new value of notes. A value
    // read earlier stays as it was, as the case on wrapped fields shows with marks.
    wrapObject(this, this.notes, { key: 'notes' }).push(note);
    return note;
  }

  /** Lets a case run inside an action. */
  run(): void {
    // Arguments of an action travel in frames as data, which a function is not, so it is reached
    // through a module variable. A repeated run would call whatever work holds by then.
    work(this);
  }
}

let work: (pad: Pad) => void;

const value = (name: string): Member => ({ name, type: 'property', mode: 'value', isPublic: true });
const method = (name: string): Member => ({ name, type: 'method', isPublic: true });
/**
 * The keys are the class ids used in the declarations below. Both the declarations and the library
 * read this table, so that their members and format ids can't drift apart.
 */
const classes = {
  0: { objectFormatId: 1, members: ['text', 'measured'].map(value) },
  1: {
    objectFormatId: 2,
    members: [...['notes', 'marks', 'measured'].map(value), ...['add', 'run'].map(method)],
  },
};
// Only Note marks measured as transient. Pad lists the inherited field again without a decorator,
// and the snapshot case checks that it is left out there as well.
declareClass({ classId: 0, clazz: Note, ...classes[0], memberDecorators: { measured: [transient] } });
declareClass({ classId: 1, clazz: Pad, superClass: Note, ...classes[1] });
const library = createLibrary(Pad, {
  identifier: 'pad',
  version: '1',
  pilvo: PilvoVersion,
  ...formatOf(classes),
  classes,
});

/**
 * With null the Pad starts from its constructor, so marks is { a: 1 }; with a snapshot it takes up
 * the stored state. Own actions run as member 1, while FOREIGN comes from member 2.
 */
function open(snap: SnapshotFrame['snap'] = null) {
  const snapshotFrame = { snap, session: 'own', ack: 0, member: 1 };
  const image = new ImageFactory().createWithSnapshot({ library, snapshotFrame });
  const pad = image.trigger as Pad;
  const act = (inside: typeof work) => {
    work = inside;
    pad.run();
  };
  return { image, pad, act };
}

const FOREIGN: BoardFrame = {
  t: 'f',
  f: 1,
  ts: 9,
  a: 2,
  s: 'other',
  k: 'act',
  c: 7,
  m: 'add',
  p: ['theirs'],
};

describe('a model that is written with accessors', () => {
  it('makes actions of its calls, which are taken back and run again', () => {
    const { image, pad, act } = open();
    const mine = caller(pad, 'add', ['mine']);
    image.appendActionFrames([FOREIGN]);
    // The confirmed frame goes before the own call that still waits. So 'mine' is taken back and
    // added again after 'theirs', though it was made first.
    expect(getter(pad, 'notes').map(unwrapper)).toEqual([{ text: 'theirs' }, { text: 'mine' }]);
    // The note returned before the rerun must still be the one in the model, or this write would
    // miss it.
    act(() => remover(mine, 'text'));
    expect(unwrapper(mine)).toEqual({ text: undefined });
    // No frame has confirmed either own action, so both still wait, in the order of their calls.
    expect(image.waiting.map(({ name }) => name)).toEqual(['add', 'run']);
  });

  it.each<[string, (opened: ReturnType<typeof open>) => unknown]>([
    ['outside an action', ({ pad }) => setter(pad, 'text', 'x')],
    ['outside an action', ({ pad }) => (wrapObject(pad, pad.marks, { key: 'marks' }).a = 2)],
    ['written by a read', ({ pad }) => contextStack.readAs(1, () => setter(pad, 'text', 'x'))],
    ['Pad has no field "txet"', ({ act }) => act((pad) => setter(pad, 'txet' as 'text', 'x'))],
    ['"own" of Pad is not synced', ({ pad }) => wrapper(Object.assign(pad, { own: 1 }))],
    ['class Date is not synced', () => wrapSuperClass(Date as never)],
    ['"module" can\'t declare Note', () => declareClass({ classId: 0, clazz: Note, members: [] })],
  ])('is refused what would set it apart from the others: %s', (message, attempt) => {
    expect(() => attempt(open())).toThrow(message);
  });

  it('knows whom it runs for, also after a read for somebody else', () => {
    const seen: unknown[] = [];
    open().act(() =>
      seen.push(
        contextStack.readAs(5, () => contextStack.current),
        contextStack.current,
      ),
    );
    expect([...seen, contextStack.current]).toEqual([
      { authorId: 5, environment: Environment.NoEffects },
      { authorId: 1, environment: Environment.Action },
      undefined,
    ]);
  });
});

it('a wrapped field shows each new value, and replaces it on a write', () => {
  const { pad, act } = open();
  const first = pad.marks;
  const marks = wrapObject(pad, first, { key: 'marks' });
  const notes = wrapObject(pad, pad.notes, { key: 'notes' });
  const seen: string[] = [];
  // autorun runs once at the start and again after a change. The two writes to marks share one
  // action and give one entry, so the half-done {"a":1,"b":2} is never seen.
  const stop = autorun(() => seen.push(`${JSON.stringify(marks)} ${notes.map(({ text }) => text).join()}`));
  act(() => {
    marks.b = 2;
    delete marks.a;
  });
  for (const text of 'xy') pad.add(text);
  act(() => notes.shift());
  stop();
  expect(seen).toEqual(['{"a":1} ', '{"b":2} ', '{"b":2} x', '{"b":2} x,y', '{"b":2} y']);
  expect([first, Array.isArray(marks), Array.isArray(notes)]).toEqual([{ a: 1 }, false, true]);
});

it('a snapshot holds what was confirmed when it was taken, and no transient value', () => {
  const { image, pad } = open();
  image.appendActionFrames([FOREIGN]);
  pad.add('unconfirmed');
  // A transient field may be written outside an action, where a write to text is refused.
  pad.measured = pad.notes[0]!.measured = 40;
  const { name, f, ts, pieces } = createSnapshotManager(image, 'pad-').take();
  // The pieces are read only after this second frame has come in, so its note would show up if
  // they were made from the live state.
  image.appendActionFrames([{ ...FOREIGN, f: 2, c: 8 }]);
  const later = open({ f, ts, d: JSON.parse([...pieces].join('')) }).pad;
  expect([name, ts, later.notes.map(({ text }) => text)]).toEqual(['pad-1', 9, ['theirs']]);
  expect([pad, pad.notes[0]!, later, later.notes[0]!].map(({ measured }) => measured)).toEqual([
    40,
    40,
    undefined,
    undefined,
  ]);
});

it('a frame tells the identifiers of what it makes', () => {
  const { image, pad } = open();
  image.appendActionFrames([FOREIGN]);
  const next = idGeneratorWithFrame(FOREIGN);
  expect([next(), next()]).toEqual([pad.notes[0]!.identifier, '2.7.1']);
  expect(idGeneratorWithFrame({ ...FOREIGN, beginGenerationId: 30 })()).toBe('2.30');
});

it('serialised values keep what JSON would lose, and synced objects only by agreement', () => {
  const note = open().pad.add('x');
  const plain = createFrameSerialization();
  expect(plain.deserialize(plain.serialize({ $: 1, gone: undefined }))).toStrictEqual({
    $: 1,
    gone: undefined,
  });
  expect(() => plain.serialize([note])).toThrow('not plain data');
  const known: object[] = [];
  // push returns the new length, so one less is the index: the first object gets 0, and known[0]
  // gives back the very same instance.
  const agreed = createFrameSerialization(
    (object) => known.push(object) - 1,
    (n) => known[n]!,
  );
  expect(agreed.deserialize(agreed.serialize(note))).toBe(note);
});

describe('the small pieces', () => {
  it('a buffer takes its id when it is first asked', () => {
    const [older, newer] = [new BasePilvoBuffer(), new BasePilvoBuffer()];
    expect([newer.id, older.id, newer.id]).toEqual(['0', '1', '0']);
  });

  // The view in the second row starts at the byte 0. Reading its underlying buffer from the
  // beginning would find 1 and give the wrong kind.
  it.each([
    [Uint8Array.of(1, 0).buffer, AccessUpdaterKind.Writable],
    [Uint8Array.of(1, 0).subarray(1), AccessUpdaterKind.Readonly],
  ])('the access of %o is %d', (buffer, kind) => {
    expect(getKindWithAccessUpdaterBuffer(buffer)).toBe(kind);
  });

  it('only an absent value gets the default', () => {
    expect([0, undefined, null].map((given) => valueWithDefault(given, 5))).toEqual([0, 5, 5]);
  });

  it('a frozen copy leaves its original free', () => {
    const original = { list: [1] };
    expect([copyValueAndFreeze(original).list, original.list].map(Object.isFrozen)).toEqual([true, false]);
  });

  it('a carrier hides its target, which can be removed but not replaced', () => {
    const carrier = carryObject('target', { a: 1 });
    // The spread copies enumerable properties only, so the target's absence from it shows that
    // ProxyKey is not enumerable.
    expect([{ ...carrier }, carrier[ProxyKey]]).toStrictEqual([{ a: 1 }, 'target']);
    expect([Reflect.set(carrier, ProxyKey, ''), Reflect.deleteProperty(carrier, ProxyKey)]).toEqual([
      false,
      true,
    ]);
  });
});
