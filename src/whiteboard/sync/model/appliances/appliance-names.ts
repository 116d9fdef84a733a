/** The model finds a tool by this value; a tool's cursor class is "cursor-" followed by it. */
export enum ApplianceNames {
  selector = 'selector',
  clicker = 'clicker',
  laserPointer = 'laserPointer',
  pencil = 'pencil',
  rectangle = 'rectangle',
  ellipse = 'ellipse',
  shape = 'shape',
  eraser = 'eraser',
  text = 'text',
  straight = 'straight',
  arrow = 'arrow',
  hand = 'hand',
}

export enum ShapeType {
  Triangle = 'triangle',
  Rhombus = 'rhombus',
  Pentagram = 'pentagram',
  SpeechBalloon = 'speechBalloon',
}
