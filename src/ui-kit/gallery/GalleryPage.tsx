import type { ReactNode } from 'react';
import { ClassroomRoot, OrvanaCSSBasement } from '..';
import rules from './gallery.css?inline';

export function GalleryPage({ children }: { children: ReactNode }) {
  return (
    <ClassroomRoot>
      <OrvanaCSSBasement />
      <style>{rules}</style>
      {children}
    </ClassroomRoot>
  );
}
