/** Classes of a screen's root element, each with a cursor of its own. */
export enum CursorNames {
  Hand = 'cursor-hand',
  HandGrasp = 'cursor-hand-grasp',
  LaserPointer = 'cursor-laserPointer',
  Selector = 'cursor-selector',
  Pencil = 'cursor-pencil',
  Eraser = 'cursor-eraser',
  Rectangle = 'cursor-rectangle',
  Ellipse = 'cursor-ellipse',
  Shape = 'cursor-shape',
  Straight = 'cursor-straight',
  Arrow = 'cursor-arrow',
  Text = 'cursor-text',
  Nwse = 'cursor-nwse',
  Nesw = 'cursor-nesw',
  Ns = 'cursor-ns',
  Ew = 'cursor-ew',
}
