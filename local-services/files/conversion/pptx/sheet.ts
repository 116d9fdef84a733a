import type { OfficeFile } from '../office-file';
import type { Tag } from '../xml';
import { effortOf } from './effort';
import { storedDiagram } from './smart-art';

/** A frame of which the deck holds no picture: a chart, or SmartArt without its drawing. */
export interface BareFrame {
  resourceId: string;
  frame: Tag;
  /** As large as it is on the slide, in EMU. */
  width: number;
  height: number;
  /** Where the slide swaps the master's colours. */
  colourMap: Tag | undefined;
}

/** A slide, layout, master or theme as the renderer wants it. */
export interface Sheet {
  xml: string;
  /** Which part of the deck each resource id stands for. */
  media: Map<string, string>;
  bareFrames: BareFrame[];
  tableStyles: string[];
  effort: number;
}

const MEDIA_ATTRIBUTES = ['r:embed', 'r:link'];

const kindOfFrame = (frame: Tag) =>
  frame.child('a:graphic', 'a:graphicData')?.attributes.uri?.split('/').pop();

/** How much a group stretches what is in it, along one side. */
function stretch(group: Tag, side: string): number {
  const place = group.name === 'p:grpSp' ? group.child('p:grpSpPr', 'a:xfrm') : undefined;
  const [outer, inner] = [place?.child('a:ext')?.number(side), place?.child('a:chExt')?.number(side)];
  return outer && inner ? outer / inner : 1;
}

class Preparation {
  private readonly media = new Map<string, string>();
  private readonly bareFrames: BareFrame[] = [];
  private frameIds = new Set<string>();
  private lastId: number;

  constructor(
    private readonly file: OfficeFile,
    private readonly part: string,
    private readonly root: Tag,
  ) {
    this.lastId = root.findAll('p:cNvPr').reduce((last, tag) => Math.max(last, tag.number('id') ?? 0), 1);
  }

  run(): Sheet {
    this.chooseBitmaps();
    this.noteMedia(this.root, this.part);
    this.visit(this.root, 1, 1);
    const tableStyles = this.root.findAll('a:tableStyleId').map(({ text }) => text);
    const { root, media, bareFrames } = this;
    return { xml: root.toDocument(), media, bareFrames, tableStyles, effort: effortOf(root) };
  }

  private readonly newId = () => String(++this.lastId);

  /** A drawing comes with a bitmap of itself. Where it doesn't, it takes the bitmap's place and is made one. */
  private chooseBitmaps(): void {
    for (const blip of this.root.findAll('a:blip')) {
      const drawing = blip.all().find(({ localName }) => localName === 'svgBlip')?.attributes['r:embed'];
      if (drawing && !this.file.target(this.part, blip.attributes['r:embed']))
        blip.attributes['r:embed'] = drawing;
      // Beside the drawing, the extensions hold the original from before the picture's effects.
      blip.remove(({ name }) => name === 'a:extLst');
    }
  }

  /** `prefix` keeps the ids of another part apart from this one's. */
  private noteMedia(tree: Tag, part: string, prefix = ''): void {
    for (const { attributes } of tree.all())
      for (const name of MEDIA_ATTRIBUTES) {
        const id = attributes[name];
        if (!id) continue;
        attributes[name] = prefix + id;
        const target = this.file.target(part, id);
        if (target) this.media.set(prefix + id, target);
      }
  }

  private visit(parent: Tag, scaleX: number, scaleY: number): void {
    const before = parent.name === 'mc:AlternateContent' && new Set(this.frameIds);
    parent.children = parent.children.map((tag) => {
      // Alternatives are one frame: each keeps the id by which animations find it.
      if (before && tag.find('p:graphicFrame')) this.frameIds = new Set(before);
      if (tag.name === 'p:graphicFrame') return this.frame(tag, scaleX, scaleY);
      this.visit(tag, scaleX * stretch(tag, 'cx'), scaleY * stretch(tag, 'cy'));
      return tag;
    });
  }

  private frame(frame: Tag, scaleX: number, scaleY: number): Tag {
    const kind = kindOfFrame(frame);
    const names = frame.child('p:nvGraphicFramePr', 'p:cNvPr');
    if (!names || kind === 'table') return frame;
    // Programs that make decks give one id to many frames, and a picture is found by it.
    if (!names.attributes.id || this.frameIds.has(names.attributes.id)) names.attributes.id = this.newId();
    this.frameIds.add(names.attributes.id);
    const resourceId = `spId${names.attributes.id}`;

    const diagram = kind === 'diagram' && storedDiagram(this.file, this.part, frame, this.newId);
    if (diagram) {
      for (const [source, { part, shapes }] of Object.entries(diagram.sources))
        for (const shape of shapes) this.noteMedia(shape, part, `${resourceId}-${source}-`);
      return diagram.group;
    }
    const picture = this.storedPicture(frame);
    const size = frame.child('p:xfrm', 'a:ext');
    const [width, height] = [(size?.number('cx') ?? 0) * scaleX, (size?.number('cy') ?? 0) * scaleY];
    if (picture) this.media.set(resourceId, picture);
    else if ((kind === 'chart' || kind === 'diagram') && width > 0 && height > 0)
      this.bareFrames.push({ resourceId, frame, width, height, colourMap: this.root.child('p:clrMapOvr') });
    return frame;
  }

  /** An embedded object has its picture with it, or, from older programs, in a drawing beside the slide. */
  private storedPicture(frame: Tag): string | undefined {
    const own = this.file.target(this.part, frame.find('a:blip')?.attributes['r:embed']);
    const shapeId = frame.find('p:oleObj')?.attributes.spid;
    if (own || !shapeId) return own;
    const drawing = this.file.related(this.part, 'vmlDrawing');
    const shape = this.file
      .xml(drawing)
      ?.all()
      .find(({ attributes }) => attributes.id === shapeId || attributes['o:spid'] === shapeId);
    const image = shape?.children.find(({ localName }) => localName === 'imagedata')?.attributes;
    return drawing && this.file.target(drawing, image?.['o:relid'] ?? image?.['r:id']);
  }
}

/** Changes `root`, which is the XML of `part`. */
export const prepareSheet = (file: OfficeFile, part: string, root: Tag): Sheet =>
  new Preparation(file, part, root).run();
