/** "dynamic" keeps a deck's shapes and animations; "static" makes a picture of each page. */
export type ConversionType = 'dynamic' | 'static';

export interface ConvertedFile {
  /** CSS pixels. */
  width: number;
  height: number;
  /** A picture's address, or "pptx://…/dynamicConvert/<task>/<page>.slide" for a slide. */
  conversionFileUrl: string;
  /** A small picture of the page; empty when there is none. */
  preview?: string;
}

export interface ConversionProgress {
  totalPageSize: number;
  convertedPageSize: number;
  /** 0 to 100. */
  convertedPercentage: number;
  /** Empty until the task has finished. */
  convertedFileList: ConvertedFile[];
}

/** The answer to `GET /v5/conversions/<task>`, without an envelope. */
export interface ConversionStatus {
  uuid: string;
  status: 'waiting' | 'converting' | 'finished' | 'failed';
  /** Why it failed, in words for the teacher; else empty. */
  reason: string;
  progress: ConversionProgress;
}

/** One paragraph of a slide's notes file. Lengths are CSS pixels. */
export interface NoteParagraph {
  align?: string;
  marginLeft?: number;
  marginRight?: number;
  indent?: number;
  /** The bullet, or the paragraph's number without its dot. */
  buchar?: string;
  runs: NoteRun[];
}

export interface NoteRun {
  text: string;
  runType: 'text' | 'br';
  bold?: boolean;
  italic?: boolean;
  /** As the deck names it: "sng", "dbl", "wavy" and so on. */
  underLine?: string;
  /** "sngStrike" or "dblStrike". */
  strikeThrough?: string;
  wordSpace?: number;
  baseline?: number;
}
