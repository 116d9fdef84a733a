import { transI18n } from '../../../ui-kit';

/** Services and browsers give their reasons as English sentences, without a code. A group fills `{value}`. */
const KNOWN: [reason: RegExp, key: string][] = [
  [/is empty/, 'empty'],
  [/too large: the limit is (.+)/, 'too_large'],
  [/not an? (\.\w+) file/, 'wrong_kind'],
  [/is damaged/, 'damaged'],
  [/password/, 'password'],
  [/no slides/, 'no_slides'],
  [/more than (\d+) pages/, 'too_many_pages'],
  [/Slide (\d+) holds too much/, 'too_full_slide'],
  [/holds too much|took too long/, 'too_much'],
  [/no office program to read (\.\w+)/, 'no_office'],
  [/Page (\d+) needs a font/, 'no_font'],
  [/Too many files/, 'busy'],
  [/was stopped during|no longer knows|stands still/, 'interrupted'],
  [/permission to upload is wrong|part of the file has arrived/, 'connection'],
  [/No such room/, 'class_gone'],
  [/disk .*is full/, 'disk_full'],
  [/The service failed/, 'service'],
  [/couldn't be converted|conversion failed/, 'unconvertible'],
  // The browser, when the file was saved anew or moved since it was chosen.
  [/could not be (read|found)/, 'changed'],
  [/connection was lost|not connected|failed to fetch|load failed|networkerror|timed out/i, 'connection'],
];

/** The same file may get through later. The other known ones need a change first, and the file chosen anew. */
const PASSING = ['busy', 'interrupted', 'disk_full', 'service', 'unconvertible', 'connection'];

const find = (message: string) => KNOWN.find(([pattern]) => pattern.test(message)) ?? [];

/** In the user's language; a reason that isn't known here is shown as it came. */
export function failureText({ message }: Error): string {
  const [reason, key] = find(message);
  return reason ? transI18n(`cloud.failure.${key}`, { value: reason.exec(message)![1] }) : message;
}

export function mayPass({ message }: Error): boolean {
  const [, key] = find(message);
  return !key || PASSING.includes(key);
}
