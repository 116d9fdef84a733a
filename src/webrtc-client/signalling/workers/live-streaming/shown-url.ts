/**
 * An address as logs and reports may hold it. Its last segment is the key of the stream, and with it,
 * the query or an account in it anybody could send in the user's name.
 */
export function shownUrl(url: unknown): string {
  const [, scheme, host, folders = ''] =
    /^(\w+:\/\/)(?:[^/?#]*@)?([^/?#]*)([^?#]*\/(?=[^/?#]))?/.exec(String(url)) ?? [];
  return scheme ? `${scheme}${host}${folders || '/'}***` : '***';
}
