import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { ClassroomRoot, OrvanaCSSBasement } from '..';

it("leaves the host page's own content as it looks there", () => {
  render(
    <>
      <style>{'.btn { margin: 7px; border: 3px solid red; background: yellow }'}</style>
      <button className="btn">outside</button>
      <ClassroomRoot>
        <OrvanaCSSBasement />
        <div className="foreign">
          <button className="btn">inside</button>
        </div>
      </ClassroomRoot>
    </>,
  );
  const look = (name: string) => {
    const { margin, padding, border, backgroundColor } = getComputedStyle(
      page.getByRole('button', { name }).element(),
    );
    return { margin, padding, border, backgroundColor };
  };
  expect(look('inside')).toEqual(look('outside'));
});
