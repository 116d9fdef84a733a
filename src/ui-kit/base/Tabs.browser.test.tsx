import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';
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
