import type { ReactNode } from 'react';
import { ClassroomRoot, OrvanaCSSBasement, Rules } from '..';
import rules from './gallery.css?inline';

export function GalleryPage({ children }: { children: ReactNode }) {
  return (
    <ClassroomRoot>
      <OrvanaCSSBasement />
      <Rules>{rules}</Rules>
      {children}
    </ClassroomRoot>
  );
}
