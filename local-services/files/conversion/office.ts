import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { REASONS, Unconvertible, type Job } from './job';

/** Named, so that the program doesn't guess: it would also read web pages and macros' own formats. */
const READERS = {
  doc: 'MS Word 97',
  docx: 'MS Word 2007 XML',
  ppt: 'MS PowerPoint 97',
  pptx: 'Impress MS PowerPoint 2007 XML',
};

export type OfficeFormat = keyof typeof READERS;

const NEVER = { writer: 2, calc: 1 };

/** No macro, no link followed, and a proxy where nobody listens for whatever is fetched all the same. */
const SETTINGS: Record<string, Record<string, string | number | boolean>> = {
  'Office.Common/Security/Scripting': {
    DisableMacrosExecution: true,
    MacroSecurityLevel: 3,
    BlockUntrustedRefererLinks: true,
    DisableActiveContent: true,
  },
  'Office.Writer/Content/Update': { Link: NEVER.writer },
  'Office.Calc/Content/Update': { Link: NEVER.calc },
  'Inet/Settings': {
    ooInetProxyType: 2,
    ooInetNoProxy: '',
    ...Object.fromEntries(
      ['HTTP', 'HTTPS', 'FTP'].flatMap((scheme) => [
        [`ooInet${scheme}ProxyName`, '127.0.0.1'],
        [`ooInet${scheme}ProxyPort`, 1],
      ]),
    ),
  },
};

function makeProfile(folder: string): void {
  const items = Object.entries(SETTINGS).flatMap(([group, values]) =>
    Object.entries(values).map(
      ([name, value]) =>
        `<item oor:path="/org.openoffice.${group}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
    ),
  );
  mkdirSync(path.join(folder, 'user'), { recursive: true });
  writeFileSync(
    path.join(folder, 'user', 'registrymodifications.xcu'),
    `<?xml version="1.0" encoding="UTF-8"?><oor:items xmlns:oor="http://openoffice.org/2001/registry">${items.join('')}</oor:items>`,
  );
}

export const OFFICE_ADVICE =
  'Charts, and .doc, .docx and .ppt files, need an office program: install LibreOffice, so that "soffice" is on the path, or name it in OFFICE_PROGRAM.';

/** It is switched off, or not installed. */
export class NoOffice extends Unconvertible {}

/** Where the system has it, this starts a program with a limit on its memory. */
const LIMITER = '/usr/bin/prlimit';
const NO_SUCH_COMMAND = 127;

const limited = (command: string[], { limits }: Job) =>
  existsSync(LIMITER) ? [LIMITER, `--data=${limits.memoryBytes}`, '--', ...command] : command;

/** One that hangs is left to the services, which end our whole process group. */
function run(job: Job, options: string[], folder: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const missing = () => reject(new NoOffice(REASONS.noOffice(job.ext)));
    if (!job.office) return missing();
    const env = { ...process.env, TMPDIR: folder, TMP: folder, TEMP: folder };
    const timer = setTimeout(() => reject(new Unconvertible(REASONS.tooSlow)), job.limits.officeMs);
    const [command, ...rest] = limited([job.office, ...options], job);
    spawn(command!, rest, { cwd: folder, env, stdio: 'ignore', windowsHide: true })
      .on('error', missing)
      .on('close', (code) => {
        clearTimeout(timer);
        if (code === NO_SUCH_COMMAND) missing();
        else resolve();
      });
  });
}

/** Has the office program save `file`, which lies in the job's folder, in another format. Gives the new file. */
export async function saveAs(
  job: Job,
  file: string,
  from: OfficeFormat,
  to: 'pdf' | 'pptx',
): Promise<string> {
  const { name } = path.parse(file);
  const folder = path.join(job.folder, `office-${name}`);
  const profile = path.join(folder, 'profile');
  makeProfile(profile);
  const quietly = [
    '--headless',
    '--norestore',
    '--nolockcheck',
    `-env:UserInstallation=${pathToFileURL(profile).href}`,
  ];
  await run(
    job,
    [...quietly, `--infilter=${READERS[from]}`, '--convert-to', to, '--outdir', folder, file],
    folder,
  );
  // It ends with 0 whatever happened.
  const saved = path.join(folder, `${name}.${to}`);
  if (!existsSync(saved)) throw new Unconvertible(REASONS.unreadable);
  return saved;
}
