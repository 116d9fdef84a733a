import type { CSSProperties, ReactNode } from 'react';

interface ItemProps {
  title: string;
  style?: CSSProperties;
  children: ReactNode;
}

/** One widget of a section, under a line that says what is to be seen. */
export function Item({ title, style, children }: ItemProps) {
  return (
    <div className="gallery-item" style={style}>
      <h4 className="gallery-title">{title}</h4>
      {children}
    </div>
  );
}
