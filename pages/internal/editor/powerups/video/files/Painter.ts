import type { DesignRect } from '#contract/powerups/design.ts';
import type { MovingPicture } from '../MovingPicture.ts';
import { matrixOf, outlineOfNode } from './svg-values.ts';

type Pen = OffscreenCanvasRenderingContext2D;

interface Bitmap extends DesignRect {
  image?: ImageBitmap;
}

interface Given {
  readonly picture: MovingPicture;
  readonly fontCss: string;
  /** What a group with this id holds, and nothing else of the drawing. */
  readonly boxOf: (id: string) => DesignRect | undefined;
  /** Draws a recording into its place. */
  readonly drawRecording: (id: string, pen: Pen, place: DesignRect) => void;
}

/** How many drawings are kept of things that are written, counted or traced. */
const mostChanging = 41;
/** How much larger than it is a bitmap may be shown. */
const stretch = 1.2;
/** In pixels, the largest bitmap. */
const mostPixels = 2 ** 25;
/** How much of a pixel a product may be off. */
const tiny = 1e-6;

/** Paints a moving picture onto a canvas. What stands still within it becomes a bitmap once, and a frame only places these. */
export class Painter {
  private readonly still = new Map<Element, Map<number, Bitmap>>();
  /** The bitmaps of what changes, by their markup. */
  private readonly changing = new Map<string, Bitmap>();
  private readonly known = new WeakMap<Element, { readonly isLive: boolean; readonly isOne: boolean }>();
  private readonly layers: Pen[] = [];
  /** Pixels for a unit of the scene. */
  private scale = 1;
  private missing: Promise<void>[] = [];
  /** One for each scene that shows, and what lies over them. */
  private drawings: readonly Element[] = [];

  constructor(private readonly given: Given) {}

  /** Paints the picture as it stands now. Rejects with "draw" when something cannot be drawn. */
  async paint(pen: Pen, box: DesignRect): Promise<void> {
    const { svg } = this.given.picture;
    const { width, height } = pen.canvas;
    // Films have whole, even sides: the scene reaches over all edges, or a dark line would show at one.
    this.scale = Math.max(width / box.w, height / box.h);
    this.forget(svg);
    do {
      await Promise.all(this.missing);
      this.missing = [];
      pen.reset();
      pen.scale(this.scale, this.scale);
      for (const layer of svg.children) this.visit(layer, pen, box);
    } while (this.missing.length > 0);
    for (const [key, { image }] of this.changing) {
      if (this.changing.size <= mostChanging) break;
      image?.close();
      this.changing.delete(key);
    }
  }

  release(): void {
    for (const { image } of [...this.changing.values(), ...[...this.still.values()].flatMap((levels) => [...levels.values()])])
      image?.close();
    this.changing.clear();
    this.still.clear();
    this.layers.length = 0;
  }

  /** The scenes that have passed. */
  private forget(svg: SVGSVGElement): void {
    const drawings = [...svg.children];
    if (drawings.length === this.drawings.length && drawings.every((drawing, index) => drawing === this.drawings[index])) return;
    this.drawings = drawings;
    for (const [node, levels] of this.still) {
      if (svg.contains(node)) continue;
      for (const { image } of levels.values()) image?.close();
      this.still.delete(node);
    }
  }

  /** `box` is where all of it lies, in units of the scene. */
  private visit(node: Element, pen: Pen, around: DesignRect, depth = 0): void {
    const { picture, boxOf, drawRecording } = this.given;
    const opacity = Number(node.getAttribute('opacity') ?? 1);
    if (node.localName === 'defs' || !(opacity > 0) || node.getAttribute('visibility') === 'hidden') return;
    const { isLive, isOne } = this.look(node);
    if (!isLive) {
      this.place(node, [node], pen, around);
      return;
    }
    // What is typed or traced is another drawing at each step.
    if (picture.live.written.has(node) || node.hasAttribute('stroke-dasharray')) {
      if (node.childElementCount > 0) this.placeChanging(node, pen, around);
      return;
    }
    const box = boxOf(node.id) ?? around;
    pen.save();
    pen.transform(...matrixOf(node));
    this.clip(node, pen);
    if (node.localName === 'foreignObject') drawRecording(node.querySelector('video')?.dataset.clip ?? '', pen, rectOf(node));
    else if (node.localName !== 'g') {
      pen.globalAlpha *= opacity;
      pen.fillStyle = node.getAttribute('fill') ?? 'none';
      pen.fill(outlineOfNode(node));
    } else {
      const blur = Number(/^blur\(([\d.]+)px\)$/.exec(node.getAttribute('filter') ?? '')?.[1] ?? 0) * scaleOf(pen);
      const isLayer = !isOne && (opacity < 1 || blur > 0);
      const room = isLayer ? Math.ceil(blur * 3) : 0;
      const target = isLayer ? this.layer(pen, room, depth) : pen;
      if (isLayer) pen.resetTransform();
      pen.globalAlpha *= opacity;
      if (blur > 0) pen.filter = `blur(${blur}px)`;
      const children = [...node.children];
      if (children.some((child) => this.look(child).isLive))
        for (const child of children) this.visit(child, target, box, depth + (isLayer ? 1 : 0));
      else this.place(node, children, target, box);
      if (isLayer) pen.drawImage(target.canvas, -room, -room);
    }
    pen.restore();
  }

  /** Whether anything in it ever changes, and whether it shows a single thing, which can be faded or blurred by itself. */
  private look(node: Element): { readonly isLive: boolean; readonly isOne: boolean } {
    const known = this.known.get(node);
    if (known) return known;
    const { moved, written } = this.given.picture.live;
    const shown = [...node.children].filter(({ localName }) => localName !== 'defs');
    const live = node.localName === 'defs' ? [] : shown.filter((child) => this.look(child).isLive);
    const isOne = live.length === 0 || (shown.length === 1 && this.look(shown[0] as Element).isOne);
    const look = { isLive: live.length > 0 || moved.has(node) || written.has(node) || node.localName === 'foreignObject', isOne };
    this.known.set(node, look);
    return look;
  }

  private clip(node: Element, pen: Pen): void {
    const [, id] = /^url\("?#([^")]+)/.exec(node.getAttribute('clip-path') ?? '') ?? [];
    if (!id) return;
    const path = new Path2D();
    for (const outline of this.find(id)?.children ?? []) path.addPath(outlineOfNode(outline), new DOMMatrix(matrixOf(outline)));
    pen.clip(path);
  }

  private find(id: string): Element | null {
    return this.given.picture.svg.querySelector(`[id="${CSS.escape(id)}"]`);
  }

  /** A canvas for what fades or blurs as one, with room around it. */
  private layer(pen: Pen, room: number, depth: number): Pen {
    const [width, height] = [pen.canvas.width + 2 * room, pen.canvas.height + 2 * room];
    const layer = this.layers[depth] ?? (new OffscreenCanvas(width, height).getContext('2d') as Pen);
    this.layers[depth] = layer;
    if (layer.canvas.width !== width || layer.canvas.height !== height) Object.assign(layer.canvas, { width, height });
    else layer.reset();
    layer.setTransform(new DOMMatrix().translate(room, room).multiply(pen.getTransform()));
    return layer;
  }

  private place(node: Element, content: readonly Element[], pen: Pen, box: DesignRect): void {
    const level = this.levelFor(pen);
    const levels = this.still.get(node) ?? new Map<number, Bitmap>();
    this.still.set(node, levels);
    const bitmap = levels.get(level) ?? this.draw(content.map(markupOf).join(''), box, level);
    levels.set(level, bitmap);
    show(bitmap, pen);
  }

  private placeChanging(node: Element, pen: Pen, box: DesignRect): void {
    const [level, markup] = [this.levelFor(pen), markupOf(node)];
    const key = `${level} ${markup}`;
    const bitmap = this.changing.get(key) ?? this.draw(markup, box, level);
    // The drawings that were shown last are kept, so this one goes to the end.
    this.changing.delete(key);
    this.changing.set(key, bitmap);
    show(bitmap, pen);
  }

  /** How much finer a bitmap has to be where it is shown larger than in its scene. */
  private levelFor(pen: Pen): number {
    const growth = scaleOf(pen) / this.scale;
    return growth <= stretch ? 1 : stretch ** Math.ceil(Math.log(growth) / Math.log(stretch));
  }

  private draw(content: string, { x, y, w, h }: DesignRect, level: number): Bitmap {
    const { fontCss } = this.given;
    const finest = Math.sqrt(mostPixels / (w * h));
    const scale = Math.min(this.scale * level, finest);
    // Whole pixels, so that what stands still is as sharp as it was drawn.
    const [left, top] = [Math.floor(x * scale), Math.floor(y * scale)];
    const [width, height] = [Math.ceil((x + w) * scale - tiny) - left, Math.ceil((y + h) * scale - tiny) - top];
    const bitmap: Bitmap = { x: left / scale, y: top / scale, w: width / scale, h: height / scale };
    const style = fontCss && /<text\b/.test(content) ? `<style>${fontCss}</style>` : '';
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${width}" height="${height}" viewBox="${bitmap.x} ${bitmap.y} ${bitmap.w} ${bitmap.h}">${style}<defs>${this.defsOf(content)}</defs>${content}</svg>`;
    this.missing.push(
      rasterize(svg, width, height).then((image) => {
        bitmap.image = image;
      }),
    );
    return bitmap;
  }

  /** What the markup refers to, and what that refers to. */
  private defsOf(content: string): string {
    const found = new Map<string, string>();
    const search = (markup: string) => {
      for (const [, one, other] of markup.matchAll(/url\((?:&quot;|")?#([^)"&]+)(?:&quot;|")?\)|href="#([^"]+)"/g)) {
        const id = one ?? other ?? '';
        if (found.has(id) || content.includes(` id="${id}"`)) continue;
        const node = this.find(id);
        found.set(id, node ? markupOf(node) : '');
        search(found.get(id) ?? '');
      }
    };
    search(content);
    return [...found.values()].join('');
  }
}

const serializer = new XMLSerializer();
const markupOf = (node: Element): string => serializer.serializeToString(node);

function show({ image, x, y, w, h }: Bitmap, pen: Pen): void {
  if (image) pen.drawImage(image, x, y, w, h);
}

function scaleOf(pen: Pen): number {
  const { a, b, c, d } = pen.getTransform();
  return Math.max(Math.hypot(a, b), Math.hypot(c, d));
}

function rectOf(node: Element): DesignRect {
  const [x = 0, y = 0, w = 0, h = 0] = ['x', 'y', 'width', 'height'].map((name) => Number.parseFloat(node.getAttribute(name) ?? '0'));
  return { x, y, w, h };
}

async function rasterize(svg: string, width: number, height: number): Promise<ImageBitmap> {
  const address = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml;charset=utf-8' }));
  try {
    const picture = Object.assign(new Image(), { src: address });
    await picture.decode().catch(() => {
      throw new Error('draw');
    });
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext('2d')?.drawImage(picture, 0, 0, width, height);
    return canvas.transferToImageBitmap();
  } finally {
    URL.revokeObjectURL(address);
  }
}
