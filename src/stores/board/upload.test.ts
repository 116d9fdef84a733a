/*
 * Checks how a file's name is split into the name to be listed and a lower-case ending.
 */
import { expect, it, vi } from 'vitest';
import { CoursewareUpload } from './upload';

vi.spyOn(console, 'log').mockImplementation(() => {});

it.each([
  ['lesson.final.PPTX', 'lesson', 'pptx'],
  ['1. Intro.pptx', '1. Intro', 'pptx'],
  ['2.fractions.pdf', '2.fractions', 'pdf'],
  ['Unit 2.3.pdf', 'Unit 2.3', 'pdf'],
  ['.mp3', '.mp3', 'mp3'],
  ['notes', 'notes', ''],
])('lists %s as %s', (name, resourceName, ext) => {
  const upload = new CoursewareUpload({} as never);
  // Not awaited: `send` fills `chosen` before its first pause.
  void upload.send(new File([], name));
  expect(upload.chosen).toMatchObject({ resourceName, ext });
  upload.cancel();
});
