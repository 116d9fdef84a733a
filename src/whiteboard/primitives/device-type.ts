export enum DeviceType {
  /** Mouse only. */
  Desktop = 'desktop',
  /** Touch only. */
  Touch = 'touch',
  /** Mouse and touch. */
  Surface = 'surface',
}
