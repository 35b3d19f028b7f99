import { addressNow } from '#common/media/picture-address.ts';
import type { DesignDocument, DesignElement } from '#contract/powerups/design.ts';
import { assignAttribute, morphInto } from '#stage/morph.ts';
import { iconsReady } from '../design/drawing/icons.ts';
import { fontLoads } from '../design/drawing/text/measure.ts';
import { worldReady } from '../design/drawing/world.ts';
import { Needs } from '../design/Needs.ts';
import { captionText } from './motion/captions.ts';
import { drawOver, drawShown, frameAt, type ShownScene, type VideoMoment, videoSize } from './motion/frame.ts';
import type { Moving, MovingLook } from './motion/parts.ts';
import type { EventTrack } from './motion/recordings.ts';
import type { SceneOptions } from './motion/scene.ts';
import { fetchTrack } from './recordings/tracks.ts';

let count = 0;

/** In seconds, how long before it begins a scene is drawn. */
const ahead = 0.7;

/** A video at a time. Its scenes are drawn once; a frame only moves what is there, and writes what is typed or counted. */
export class MovingPicture {
  readonly svg: SVGSVGElement = svgElement('svg');
  readonly prefix: string = `mp${++count}-`;
  /** The nodes that a frame moves, and those that it writes anew. */
  readonly live = { moved: new WeakSet<Element>(), written: new WeakSet<Element>() };
  /** The layers of the scenes by their places in the video, and what lies over all of them. */
  private readonly layers = new Map<number | 'over', Layer>();
  /** What it was drawn of. */
  private source: readonly unknown[] = [];
  private readonly needs = new Needs();
  /** What the pointer did in the recordings that play, by stored addresses. */
  private readonly tracks = new Map<string, EventTrack>();
  /** The pictures of all scenes, so that they have loaded when their scene comes. */
  protected pictures: readonly HTMLImageElement[] = [];

  /** `arrived` hears of letters and icons that were missing: it is to be shown again. */
  constructor(
    private readonly arrived: () => void = () => {},
    private readonly options: Omit<SceneOptions, 'prefix'> = {},
  ) {
    this.svg.classList.add('design-page');
  }

  show(document: DesignDocument, time: number): VideoMoment {
    if (document !== this.source[0]) this.fetch(document);
    const source = [document, fontLoads(), iconsReady(), worldReady(), this.tracks.size];
    const isNew = source.some((each, index) => each !== this.source[index]);
    this.source = source;
    const { w, h } = videoSize(document);
    assignAttribute(this.svg, 'viewBox', `0 0 ${w} ${h}`);
    const frame = frameAt(document, time);
    const shown = [...frame.scenes, ...comingSoon(document, frame)];
    const wanted = new Set<number | 'over'>(['over', ...shown.map(({ i }) => i)]);
    for (const [key, layer] of this.layers) {
      if (wanted.has(key)) continue;
      layer.group.remove();
      this.layers.delete(key);
    }
    const { prefix, options, tracks } = this;
    for (const scene of shown) this.draw(scene.i, isNew, () => drawShown(document, scene, { prefix, tracks, ...options }));
    this.draw('over', isNew, () => drawOver(document, frame, prefix));
    for (const layer of this.layers.values()) layer.show(frame);
    return frame;
  }

  private fetch(document: DesignDocument): void {
    const { pages } = document;
    const els = pages.flatMap((page) => page.els);
    this.needs.fetch({ els: [...els, ...captionText(document)] }, (until) => void until.then(this.arrived));
    if (this.options.hasVideos === true) this.fetchTracks(els);
    const stored = els.flatMap((element) => (element.type === 'image' && element.src) || []);
    const addresses = [...new Set([...stored, ...pages.flatMap(({ bgImg }) => bgImg?.src ?? [])])].map(addressNow);
    this.needs.fetchOnce('pictures', addresses.join('\n'), () => {
      this.pictures = addresses.map((src) => Object.assign(new Image(), { src }));
    });
  }

  private fetchTracks(els: readonly DesignElement[]): void {
    for (const element of els) {
      const address = element.type === 'clip' ? element.events : undefined;
      if (!address) continue;
      this.needs.fetchOnce(`track ${address}`, address, async () => {
        const track = await fetchTrack(address);
        if (!track) return;
        this.tracks.set(address, track);
        this.arrived();
      });
    }
  }

  private draw(key: number | 'over', isNew: boolean, draw: () => Moving<VideoMoment>): void {
    const known = this.layers.get(key);
    if (known && !isNew) return;
    const layer = known ?? new Layer(this.live);
    layer.draw(draw());
    if (known) return;
    this.layers.set(key, layer);
    // Later scenes lie above.
    const above = [...this.layers].filter(([other]) => key !== 'over' && (other === 'over' || other > key)).map(([, { group }]) => group);
    const [next = null] = above.toSorted((one, other) => (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1));
    this.svg.insertBefore(layer.group, next);
  }
}

/** The scene that comes next, just before it does: drawing it takes longer than a frame. */
function comingSoon({ pages }: DesignDocument, { scenes }: VideoMoment): ShownScene[] {
  const last = scenes.at(-1);
  const next = last && pages[last.i + 1];
  if (!last || !next || last.moment.dur - last.moment.lt > ahead) return [];
  return [{ ...last, i: last.i + 1, moment: { ...last.moment, lt: 0 } }];
}

/** Something drawn, and what moves in it. */
class Layer {
  readonly group: SVGGElement = svgElement('g');
  private parts: { readonly node: Element; readonly look: (frame: VideoMoment) => MovingLook; set: Record<string, string> }[] = [];
  private writings: {
    readonly node: Element;
    readonly key: (frame: VideoMoment) => string;
    write(frame: VideoMoment): string;
    written: string;
  }[] = [];

  constructor(private readonly live: MovingPicture['live']) {}

  draw({ markup, parts, writings }: Moving<VideoMoment>): void {
    morphInto(this.group, markup);
    const nodes = new Map(Array.from(this.group.querySelectorAll('[id]'), (node) => [node.id, node]));
    const nodeOf = (id: string) => nodes.get(id) as Element;
    this.parts = parts.map(({ id, look }) => ({ node: nodeOf(id), look, set: {} }));
    this.writings = writings.map(({ id, key, draw }) => ({
      node: nodeOf(id),
      key,
      written: '?',
      write: (frame) => draw(frame, `${id}-`),
    }));
    for (const { node } of this.parts) this.live.moved.add(node);
    for (const { node } of this.writings) this.live.written.add(node);
  }

  show(frame: VideoMoment): void {
    for (const part of this.parts) {
      const look = part.look(frame);
      for (const name in look) {
        const value = look[name] as string;
        if (part.set[name] === value) continue;
        part.set[name] = value;
        part.node.setAttribute(name, value);
      }
    }
    for (const writing of this.writings) {
      const key = writing.key(frame);
      if (key === writing.written) continue;
      writing.written = key;
      writing.node.innerHTML = writing.write(frame);
    }
  }
}

const svgElement = <Name extends keyof SVGElementTagNameMap>(name: Name): SVGElementTagNameMap[Name] =>
  document.createElementNS('http://www.w3.org/2000/svg', name);
