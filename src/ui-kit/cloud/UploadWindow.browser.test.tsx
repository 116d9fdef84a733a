/*
 * Checks in a real browser that the upload window leaves room for a long file name when the
 * classroom is only 300 pixels wide.
 */
import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { ClassroomRoot, OrvanaCSSBasement, UploadWindow } from '..';

it('names the file that is on its way, on a phone too', () => {
  const item = {
    iconType: 'format-image',
    fileName: 'A cake in quarters, and what is left of it.png',
    fileSize: '70 Bytes',
    uploadComplete: false,
    currentProgress: 50,
  } as const;
  render(
    <ClassroomRoot style={{ width: 300 }}>
      <OrvanaCSSBasement />
      <UploadWindow item={item} onCancel={() => {}} />
    </ClassroomRoot>,
  );
  // The text is in the page even when squeezed to nothing, so its width is measured.
  expect(page.getByText(item.fileName).element().clientWidth).toBeGreaterThan(100);
});
