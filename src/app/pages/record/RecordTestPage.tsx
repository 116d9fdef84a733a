import { useEffect } from 'react';
import { hosts } from '../../../wire/settings';
import { parseQueryParams } from '../../query-params';

/** The recorder opens a page of its own; this leads there, with the same query. */
export function RecordTestPage() {
  useEffect(() => location.replace(`${hosts.recordPage}?${new URLSearchParams(parseQueryParams())}`), []);
  return null;
}
