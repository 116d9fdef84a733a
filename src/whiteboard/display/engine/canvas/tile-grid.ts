import type { Rectangle } from '../../../primitives';
import { grownBy, overlaps, unionOf } from '../geometry';
import { CanvasPool, type Context2D } from './canvas-pool';
import { cellsOf, cellSide, exponentOf, rangeOf } from './cover';
import type { Budget } from './pace';
import type { PaintedLeaf } from './painted-leaf';
import { clipTo, Tile, type Viewport } from './tile';

/** Leaves that are painted again at once after a change; more of them wait their turn. */
const LIGHT_LEAVES = 300;

/** Sides of the small picture of everything, in pixels. */
const OVERVIEW_PX = 1600;

/** An edge's shade reaches so far beyond the shape; left behind, it would show as dust. */
const SHADE_PX = 1;

/** Share of the view that is painted ahead around it, for whoever moves on. */
const AHEAD = 0.25;

/** Leaves in an area, or all, in paint order. */
type CollectLeaves = (area?: Rectangle) => PaintedLeaf[];

/** A part of a scene's leaves, cached in tiles. */
export class TileGrid {
  private readonly pool = new CanvasPool();
  private exponent: number | undefined;
  private scale = 1;
  private tiles = new Map<string, Tile>();
  /** Those of the grid before, until the new ones are complete. */
  private older: Tile[] = [];
  /** Everything, small: what shows where no tile is complete. */
  private overview: Tile | undefined;

  constructor(private readonly collect: CollectLeaves) {}

  /** Nothing that was painted is worth showing any more. */
  reset(): void {
    for (const tile of this.all()) tile.dispose();
    this.tiles.clear();
    this.older = [];
    this.overview = undefined;
  }

  /** Gives all that was painted to a grid of its own. */
  splitOff(collect: CollectLeaves): TileGrid {
    const grid = new TileGrid(collect);
    ({ exponent: grid.exponent, tiles: grid.tiles, older: grid.older, overview: grid.overview } = this);
    this.tiles = new Map();
    this.older = [];
    this.overview = undefined;
    return grid;
  }

  dispose(): void {
    this.reset();
    this.pool.clear();
  }

  append(leaf: PaintedLeaf): void {
    if (this.overview && !contains(this.overview.area, leaf.bounds)) this.dropOverview();
    for (const tile of this.all()) tile.append(leaf);
  }

  /** To be called when a leaf has come, gone or changed below others. */
  repaint(changed: Rectangle): void {
    const region = grownBy(changed, SHADE_PX / this.scale);
    const leaves = this.collect(region);
    for (const tile of this.all())
      if (overlaps(tile.area, region)) tile.repaint(region, leaves, leaves.length <= LIGHT_LEAVES);
  }

  /** Paints what is missing, most wanted first, as far as the budget goes; true when all is done. */
  work(vision: Rectangle, scale: number, budget: Budget): boolean {
    this.scale = scale;
    this.refreshCover(vision);
    if (this.isBlank(vision)) {
      this.older = [this.createView(vision, scale)];
      return false;
    }
    for (const tile of this.tilesIn(vision))
      if (!tile.isCurrent(scale) && !tile.work(scale, this.collect, budget)) return false;
    this.dropOlder();
    if (!this.workOnOverview(budget)) return false;
    const wide = grownBy(vision, AHEAD * Math.min(vision.width, vision.height));
    this.dropOutside(wide);
    return this.tilesIn(wide).every(
      (tile) => tile.isCurrent(scale) || tile.work(scale, this.collect, budget),
    );
  }

  /** The first picture. Tiles would take longer: they show more than the view, and share many shapes. */
  private createView(vision: Rectangle, scale: number): Tile {
    const view = new Tile(grownBy(vision, 1 / scale), this.pool);
    view.work(scale, this.collect, { leaves: Infinity });
    return view;
  }

  /** Paints all of an area, however long it takes. */
  complete(area: Rectangle, scale: number): void {
    this.refreshCover(area);
    for (const tile of this.tilesIn(area))
      if (!tile.isCurrent(scale)) tile.work(scale, this.collect, { leaves: Infinity });
    this.dropOlder();
  }

  isComplete(area: Rectangle, scale: number): boolean {
    return this.tilesIn(area).every((tile) => tile.isCurrent(scale));
  }

  isBlank(vision: Rectangle): boolean {
    return (
      !this.overview?.isReady && !this.older.length && !this.tilesIn(vision).some((tile) => tile.isReady)
    );
  }

  draw(context: Context2D, vision: Rectangle, viewport: Viewport): void {
    for (const tile of this.tilesIn(vision))
      if (tile.isReady) tile.draw(context, viewport);
      else this.drawInstead(context, tile.area, viewport);
  }

  /** What there is, over what the canvas shows already. */
  drawReady(context: Context2D, vision: Rectangle, viewport: Viewport): void {
    for (const tile of this.tilesIn(vision)) tile.draw(context, viewport);
  }

  private *all(): Generator<Tile> {
    yield* this.tiles.values();
    yield* this.older;
    if (this.overview) yield this.overview;
  }

  private refreshCover(vision: Rectangle): void {
    const exponent = exponentOf(vision, this.exponent);
    if (exponent === this.exponent) return;
    this.exponent = exponent;
    const ready = [...this.tiles.values()].filter((tile) => tile.isReady);
    for (const tile of this.tiles.values()) if (!tile.isReady) tile.dispose();
    // While the new tiles were not complete the ones before are still the better picture.
    if (ready.length) {
      this.dropOlder();
      this.older = ready;
    }
    this.tiles.clear();
  }

  private dropOlder(): void {
    for (const tile of this.older.splice(0)) tile.dispose();
  }

  private dropOverview(): void {
    this.overview?.dispose();
    this.overview = undefined;
  }

  private tilesIn(area: Rectangle): Tile[] {
    if (this.exponent === undefined) return [];
    const side = cellSide(this.exponent);
    return [...cellsOf(rangeOf(area, side))].map(([column, row]) => this.tileAt(column, row, side));
  }

  private tileAt(column: number, row: number, side: number): Tile {
    const key = `${column},${row}`;
    const known = this.tiles.get(key);
    if (known) return known;
    const tile = new Tile(
      { originX: column * side, originY: row * side, width: side, height: side },
      this.pool,
    );
    this.tiles.set(key, tile);
    return tile;
  }

  private dropOutside(area: Rectangle): void {
    for (const [key, tile] of this.tiles)
      if (!overlaps(tile.area, area)) {
        tile.dispose();
        this.tiles.delete(key);
      }
  }

  private workOnOverview(budget: Budget): boolean {
    this.overview ??= this.createOverview(this.collect());
    if (!this.overview) return true;
    const { width, height } = this.overview.area;
    const scale = Math.min(1, OVERVIEW_PX / Math.max(width, height));
    return this.overview.isCurrent(scale) || this.overview.work(scale, this.collect, budget);
  }

  /** With room around it for what will be drawn next. */
  private createOverview(leaves: readonly PaintedLeaf[]): Tile | undefined {
    if (!leaves.length) return undefined;
    const area = leaves.map((leaf) => leaf.bounds).reduce(unionOf);
    return new Tile(grownBy(area, Math.max(area.width, area.height, 1) / 4), this.pool);
  }

  private drawInstead(context: Context2D, area: Rectangle, viewport: Viewport): void {
    context.save();
    clipTo(context, area, viewport.scale, viewport.left, viewport.top);
    this.overview?.draw(context, viewport);
    for (const tile of this.older) if (overlaps(tile.area, area)) this.drawOlder(context, tile, viewport);
    context.restore();
  }

  private drawOlder(context: Context2D, tile: Tile, viewport: Viewport): void {
    context.save();
    clipTo(context, tile.area, viewport.scale, viewport.left, viewport.top);
    tile.draw(context, viewport);
    context.restore();
  }
}

const contains = (outer: Rectangle, inner: Rectangle): boolean =>
  inner.originX >= outer.originX &&
  inner.originY >= outer.originY &&
  inner.originX + inner.width <= outer.originX + outer.width &&
  inner.originY + inner.height <= outer.originY + outer.height;
