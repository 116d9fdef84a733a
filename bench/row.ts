/** One measured figure. Each file here exports a function that takes its measurements and gives these. */
export interface Row {
  name: string;
  value: string;
  note?: string;
}
