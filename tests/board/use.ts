import { randomUUID } from 'node:crypto';
import { vi } from 'vitest';
import type { Role } from '../../src/wire/rest';
import type { Person, PersonOptions } from '../support/browser';
import type { Services } from '../support/services';
import { usePage } from '../support/use';
import { comeToBoard, writeBoardPage } from './board-page';

export const useBoardPage = () => usePage(writeBoardPage);

export const newBoardId = (): string => randomUUID().replaceAll('-', '');

type Point = readonly [x: number, y: number];
type Pages = Record<string, number>;

const PATIENCE = { timeout: 5000, interval: 30 };

/** Somebody at the board of a small class. Points are pixels from its top left corner. */
export class Painter {
  constructor(readonly person: Person) {}

  get page() {
    return this.person.page;
  }

  tool(name: string): Promise<void> {
    return this.page.evaluate((tool) => board.setTool(tool), name);
  }

  /** Presses at the first point, goes through all of them and lets go. */
  async drag(...[first, ...points]: Point[]): Promise<void> {
    const { mouse } = this.page;
    await mouse.move(...first!);
    await mouse.down();
    for (const point of points) await mouse.move(...point, { steps: 6 });
    await mouse.up();
  }

  async draw(tool: string, ...points: Point[]): Promise<void> {
    await this.tool(tool);
    await this.drag(...points);
  }

  /** How many things each page holds, by its name. */
  pages(): Promise<Pages> {
    return this.page.evaluate(() =>
      Object.fromEntries(
        board.room!.state.sceneState.scenes.map(({ name, componentsCount }) => [name, componentsCount]),
      ),
    );
  }

  async see(pages: Pages): Promise<void> {
    const wanted = JSON.stringify(pages);
    await vi.waitFor(async () => {
      const seen = JSON.stringify(await this.pages());
      if (seen !== wanted) throw new Error(`sees ${seen} in place of ${wanted}`);
    }, PATIENCE);
  }

  grant(userUuid: string): Promise<void> {
    return this.page.evaluate((uuid) => board.grantBoardPermission(uuid), userUuid);
  }

  /** Resolves when this client may write, or may not. */
  async canWrite(isWritable = true): Promise<void> {
    await this.page.waitForFunction((wanted) => board.room!.isWritable === wanted, isWritable);
  }

  /** The board without anybody's pointer on it. */
  async picture(): Promise<Buffer> {
    await this.page.mouse.move(1000, 650);
    return this.page.locator('#board').screenshot({ animations: 'disabled' });
  }
}

/** Runs in a page. Where a curve's edge fades, its shades depend on the canvas that it was painted on. */
export async function areAlike(pictures: string[]): Promise<boolean> {
  const faintest = 32;
  const pixelsOf = async (picture: string) => {
    const blob = await (await fetch(`data:image/png;base64,${picture}`)).blob();
    const bitmap = await createImageBitmap(blob);
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
    context.drawImage(bitmap, 0, 0);
    return context.getImageData(0, 0, bitmap.width, bitmap.height).data;
  };
  const [first, ...others] = await Promise.all(pictures.map(pixelsOf));
  return others.every((other) => other.every((shade, i) => Math.abs(shade - first![i]!) < faintest));
}

/** Whether everybody sees the same picture, sooner or later. */
export async function seeTheSame(painters: readonly Painter[]): Promise<boolean> {
  const compare = async () => {
    const pictures = await Promise.all(painters.map((painter) => painter.picture()));
    const texts = pictures.map((picture) => picture.toString('base64'));
    if (!(await painters[0]!.page.evaluate(areAlike, texts))) throw new Error('different');
    return true;
  };
  return vi.waitFor(compare, PATIENCE).catch(() => false);
}

interface Place extends PersonOptions {
  boardId: string;
  role?: Role;
  /** Runs in the page before anything else. */
  script?: () => void;
}

/** Joins a board and shows it. */
export async function paint(
  services: Services,
  people: { open(url: string, options?: PersonOptions): Promise<Person> },
  name: string,
  { boardId, role, script, ...options }: Place,
): Promise<Painter> {
  const person = await people.open(services.origin, options);
  if (script) {
    await person.context.addInitScript(script);
    await person.page.reload();
  }
  await comeToBoard(services, person, name, boardId, role);
  return new Painter(person);
}
