/*
 * Stores a file with one PUT to a ready-made address, and has the service told by a separate POST.
 * The POST belongs after a PUT that resolved, because nothing here checks that the file has
 * arrived. `SILENCE_MS` limits both, but in the PUT it starts anew with each progress event, while
 * for the POST it is the whole time allowed.
 */
import type { ApiEnvelope } from '../../session-core/base/http';
import { callbackData, connectionLost, SILENCE_MS } from './failures';

interface Put {
  url: string;
  file: Blob;
  /** From 0 to 1, in hundredths. */
  onProgress(fraction: number): void;
}

function refusalOf({ status, responseText }: XMLHttpRequest): Error {
  const [, reason] = /<Message>([^<]+)/.exec(responseText) ?? [];
  return new Error(reason ?? `The storage refused the file with status ${status}`);
}

/** Not by `fetch`, which doesn't tell how much has been sent. */
export function putFile(xhr: XMLHttpRequest, { url, file, onProgress }: Put): Promise<void> {
  return new Promise((resolve, reject) => {
    let silence: ReturnType<typeof setTimeout> | undefined;
    const watch = () => {
      clearTimeout(silence);
      silence = setTimeout(() => xhr.abort(), SILENCE_MS);
    };
    xhr.upload.onprogress = ({ loaded, total }) => {
      watch();
      if (total) onProgress(Math.floor((100 * loaded) / total) / 100);
    };
    xhr.onloadend = () => {
      clearTimeout(silence);
      // Status 0 means that no answer came. A broken line, the silence timer and an abort by the
      // caller all end here as a lost connection.
      if (xhr.status >= 200 && xhr.status < 300) resolve();
      else reject(xhr.status ? refusalOf(xhr) : connectionLost());
    };
    xhr.open('PUT', url);
    xhr.setRequestHeader('Content-Type', file.type || 'application/octet-stream');
    xhr.send(file);
    watch();
  });
}

/** Tells the service that the file is stored. The body is a credential, so it passes no log. */
export async function postCallback<T>(url: string, body: string, contentType: string): Promise<T> {
  const headers = { 'content-type': contentType };
  const reply = await fetch(url, { method: 'POST', headers, body, signal: AbortSignal.timeout(SILENCE_MS) })
    .then((response) => response.json() as Promise<ApiEnvelope<T>>)
    .catch((cause: unknown) => Promise.reject(connectionLost(cause)));
  // Outside the `catch` above, so a refusal keeps the service's own reason.
  return callbackData(reply);
}
