import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { claimFolder } from './data-folder';
import { readSettings } from './settings';
import { temporaryFolder } from './testing/services';

const { folder, remove } = temporaryFolder();
afterAll(remove);
const noCertificate = path.join(folder, 'cert.pem');
writeFileSync(noCertificate, 'not a certificate');

it.each([
  [{ PORT: '99999' }, 'PORT'],
  [{ PORT: '80a' }, 'PORT'],
  // As a timer it would end at once.
  [{ GRACE_SECONDS: '9999999' }, 'GRACE_SECONDS'],
  [{ APP_ID: 'short' }, 'APP_ID'],
  [{ APP_ID: 'a/b?'.repeat(8) }, 'APP_ID'],
  [{ PAGE_DIR: noCertificate }, 'PAGE_DIR'],
  [{ FORMER_CDN_HOSTS: 'old.example:8301, http://old.example' }, 'FORMER_CDN_HOSTS'],
  [{ RECORDING: 'on' }, 'RECORDING'],
  [{ RTC_UDP_PORTS: '50000-40000' }, 'RTC_UDP_PORTS'],
  [{ PUBLIC_HOST: 'https://class.example' }, 'PUBLIC_HOST'],
  [{ PUBLIC_HOST: 'class.example' }, 'TLS_CERT'],
  [{ TLS_CERT: noCertificate, TLS_KEY: noCertificate }, 'PUBLIC_HOST'],
  [{ PUBLIC_HOST: 'class.example', TLS_CERT: noCertificate, TLS_KEY: noCertificate }, "can't be used"],
])('%o is refused with the name of what to change', (env, word) => {
  expect(() => readSettings(env)).toThrow(word);
});

it('a folder belongs to one running process', () => {
  const pid = path.join(folder, 'pid');
  writeFileSync(pid, String(process.ppid));
  expect(() => claimFolder(folder)).toThrow(`Process ${process.ppid}`);
  // Killed without a chance to tidy up.
  writeFileSync(pid, '999999999');
  claimFolder(folder)();
  claimFolder(folder)();
});
