/*
 * Checks that shadow lists stay in tree order through a diff, and that the two array helpers
 * change a list in place.
 */
import { expect, it } from 'vitest';
import { arrayPut, arrayRemove } from '../lists';
import { ProtoTree, TreeLeafNode } from './proto-tree';
import { ShadowList } from './shadow-list';

it('merged and filtered lists keep the order of the tree, and follow their sources', () => {
  const tree = new ProtoTree();
  const add = (id: string, orderIndex?: number) =>
    tree.insert(tree.root, new TreeLeafNode(id, { orderIndex }));
  for (const id of ['a1', 'b2', 'ab3', 'c4']) add(id);
  const listOf = (letter: string) =>
    new ShadowList(
      tree,
      (leaf): leaf is TreeLeafNode => leaf.id.includes(letter),
      ({ id }) => `${letter}:${id}`,
    );
  const [a, b] = [listOf('a'), listOf('b')];
  // `ab3` is in both lists; `b` is named first, so its value wins: `b:ab3`.
  const merged = ShadowList.merge(b, a);
  const filtered = merged.filter((value) => !value.endsWith('2'));
  expect([...merged]).toEqual(['a:a1', 'b:b2', 'b:ab3']);
  const { take } = tree.watch(() => {});
  tree.remove(tree.root.children[0]!);
  // Rank 0 goes ahead of the unranked leaves, which marks the diff as sorted.
  add('a5', 0);
  const diff = take();
  // Sources come before the lists made from them: `merged` finds `a5` through `a`, `filtered`
  // through `merged`.
  for (const list of [a, b, merged, filtered]) list.appendDiff(diff);
  expect([...filtered]).toEqual(['a:a5', 'b:ab3']);
});

it.each([
  [arrayPut, 3, [1, 2, 1, 3]],
  [arrayPut, 2, [1, 2, 1]],
  [arrayRemove, 1, [2, 1]],
  [arrayRemove, 3, [1, 2, 1]],
])('%o of %d leaves %j', (change, item, left) => {
  const list = [1, 2, 1];
  change(list, item);
  expect(list).toEqual(left);
});
