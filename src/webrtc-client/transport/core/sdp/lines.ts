/** Session descriptions as lists of lines, for rewrites that work line by line. */

export const linesOf = (sdp: string): string[] =>
  sdp.split(/\r\n|\r|\n/).filter((line) => /^[a-z]=/.test(line));

export const textOf = (lines: string[]): string => lines.map((line) => `${line}\r\n`).join('');

/** The lines of the session, then those of each media section. */
export function sectionsOf(sdp: string): [session: string[], ...media: string[][]] {
  const sections: [string[], ...string[][]] = [[]];
  for (const line of linesOf(sdp)) {
    if (line.startsWith('m=')) sections.push([]);
    sections.at(-1)?.push(line);
  }
  return sections;
}

export const isSectionOf = (kind: 'audio' | 'video') => (section: string[]) =>
  section[0]?.startsWith(`m=${kind} `) ?? false;
