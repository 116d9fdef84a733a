import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ClassroomRoot, OrvanaCSSBasement, TabPane, Tabs } from '..';

afterEach(cleanup);

it('shows the tab that is chosen from the list of those that do not fit, although no owner keeps the choice', async () => {
  render(
    <ClassroomRoot style={{ height: 400 }}>
      <OrvanaCSSBasement />
      <Tabs style={{ width: 200 }}>
        {['Algebra', 'Geometry', 'Statistics', 'Calculus'].map((name) => (
          <TabPane key={name} tab={name}>
            All about {name}
          </TabPane>
        ))}
      </Tabs>
    </ClassroomRoot>,
  );
  await expect.element(page.getByRole('tabpanel')).toHaveTextContent('All about Algebra');
  await page.getByRole('button', { name: 'more' }).click();
  await page.getByRole('button', { name: 'Calculus' }).click();
  await expect.element(page.getByRole('tabpanel')).toHaveTextContent('All about Calculus');
});

it('the delete key closes a tab and does nothing else in the page', async () => {
  const [onEdit, onKeyDown] = [vi.fn<() => void>(), vi.fn<() => void>()];
  render(
    <div onKeyDown={onKeyDown}>
      <Tabs type="editable-card" onEdit={onEdit}>
        <TabPane key="algebra" tab="Algebra" />
      </Tabs>
    </div>,
  );
  await page.getByRole('tab').click();
  await userEvent.keyboard('{Delete}');
  expect(onEdit).toHaveBeenCalledExactlyOnceWith('algebra', 'remove');
  expect(onKeyDown).not.toHaveBeenCalled();
});
