/*
 * Shows the regions or points of a simulation on a map, coloured by their values at the current
 * step. The constructor starts loading the things; once they are there, paint asks for a still
 * picture of the land, and draw lays colours, legend and controls over it. Run and step come in
 * through show, and until its first call draw does nothing. A press opens a LiveMap in place of
 * the picture, and closing it brings the picture back. Colours come from one scale per run, which
 * the legend, the live map and toCanvas share.
 */
import '../map/map.css';
import { html, nothing, render, svg } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import { clamp } from '#contract/clamp.ts';
import { type LngLat, plainName, type RegionFeature } from '#contract/maps.ts';
import { RAMPS, type Ramp, shadesOf } from '#contract/powerups/region-colors.ts';
import type { SimulationView } from '#contract/powerups/simulator/model.ts';
import type { SimulationRun } from '#contract/powerups/simulator/runs.ts';
import { placeInside } from '../base/places.ts';
import { drawMap, type MapPicture } from '../map/Artist.ts';
import { anchored, type Camera, placeAnchors } from '../map/anchored.ts';
import type { MapLook } from '../map/engine.ts';
import { boundsOfPoints, frameOfRegions, type MapFrame } from '../map/frames.ts';
import { LiveMap } from '../map/LiveMap.ts';
import { loadOutlines, regionOutline } from '../map/regions/outlines.ts';
import type { QZ_DataSimulator_ID } from './QZ_DataSimulator_ID.ts';
import type { SimulatorCard } from './SimulatorCards.ts';
import { boundValue, formatOf, formatValue, type ShownSimulation } from './values.ts';

interface Thing {
  readonly name: string;
  readonly value: unknown;
  readonly at?: LngLat;
  readonly outline?: RegionFeature;
}

interface Drawn extends Thing {
  readonly color: string;
  readonly radius: number;
  readonly display: string;
}

const regionOpacity = 0.78;

/** Regions or places, coloured by the values of their series. */
export class MapCard implements SimulatorCard {
  readonly element: HTMLElement = Object.assign(document.createElement('div'), { className: 'sim-map' });
  private things: readonly Thing[] = [];
  private note = '';
  private picture: MapPicture | undefined;
  private live: LiveMap | undefined;
  private isOpening = false;
  private opened: { readonly name: string; readonly at: LngLat } | undefined;
  private shown: ShownSimulation | undefined;
  private scale: { readonly result: SimulationRun; readonly low: number; readonly high: number } | undefined;
  /**
   * Look, size and scale of the last picture asked for, as JSON. It is set before the picture
   * arrives, so a second call with the same wish starts nothing.
   */
  private painted = '';
  private drawing = new AbortController();
  private features: readonly RegionFeature[] = [];
  private sharpness = 1;
  /**
   * Aborted by destroy; from then on paint, fit and draw return at once.
   */
  private readonly end = new AbortController();
  private readonly watched = new ResizeObserver(() => this.fit());

  constructor(
    private readonly view: SimulationView,
    private readonly simulator: QZ_DataSimulator_ID,
  ) {
    // The observer reports once when it starts and again on changes, so a card that had no size
    // yet is painted as soon as it gets one.
    this.watched.observe(this.element);
    void simulator.load(this.view.type === 'mapregions' ? this.findRegions() : this.findPoints());
  }

  private get isOfRegions(): boolean {
    return this.view.type === 'mapregions';
  }

  /** The service has the outlines. Of two rows for one region the later one counts. */
  private async findRegions(): Promise<void> {
    const { regions = [], level = 'country' } = this.view;
    const rows = regions.map(({ region, name = '', value }) => ({ name: region || name, value })).filter(({ name }) => name);
    if (rows.length === 0) return this.tell('No regions declared.');
    try {
      await loadOutlines(rows, level);
    } catch {
      return this.tell('Region boundaries could not be loaded.');
    }
    // A repeated key replaces the row but keeps its first place in the Map: A=1, B=2, A=3 becomes
    // A=3, B=2.
    const last = new Map(rows.map((row) => [plainName(row.name), row]));
    // Regions without an outline drop out here. The casts to RegionFeature further down rely on
    // this.
    this.things = Array.from(last.values(), (row) => ({ ...row, outline: regionOutline(row, level) ?? undefined })).flatMap(
      ({ outline, ...row }) => (outline ? [{ ...row, outline }] : []),
    );
    // The name in _name is the same one that keys the colours in liveLook.
    this.features = this.things.map(({ name, outline }) => ({ ...(outline as RegionFeature), properties: { _name: name } }));
    await this.paint();
  }

  private async findPoints(): Promise<void> {
    const points = (this.view.points ?? []).filter(({ lat, lng }) => Number.isFinite(lat) && Number.isFinite(lng));
    this.things = points.map(({ lat, lng, label = '', value }) => ({ name: label, value, at: [lng, lat] }));
    if (points.length === 0) return this.tell('No points declared.');
    // By then the card has its place in the page.
    await Promise.resolve();
    await this.paint();
  }

  /**
   * A note takes the place of legend, controls and points, and keeps paint and press from
   * starting. Before the first show it is only stored, since draw returns early, and appears with
   * that call.
   */
  private tell(note: string): void {
    this.note = note;
    this.draw();
  }

  private get frame(): MapFrame {
    if (this.isOfRegions) return { ...frameOfRegions(this.features, this.view.level ?? 'country'), padding: 30, maxZoom: 6 };
    const [west, south, east, north] = boundsOfPoints(this.things.flatMap(({ at }) => (at ? [at] : []))) ?? [-180, -58, 180, 76];
    // When all points share one place the box would have no size, so it grows by one degree each
    // way: 13.4, 52.52 becomes 12.4 to 14.4 and 51.52 to 53.52.
    const around = west === east && south === north ? 1 : 0;
    return { bounds: [west - around, south - around, east + around, north + around], padding: 60, maxZoom: 6 };
  }

  private get look(): MapLook {
    return { mapStyle: this.simulator.look.theme === 'dark' ? 'dark' : 'white', mapType: 'flat', showLabels: false };
  }

  /** Paints the map. At rest the land is a picture, and what has a colour lies over it. */
  private paint(): Promise<void> | undefined {
    const { offsetWidth: width, offsetHeight: height } = this.element;
    if (this.note || this.things.length === 0 || width === 0 || height === 0 || this.end.signal.aborted) return undefined;
    const { frame, sharpness, look } = this;
    // The scale goes up in powers of two, so small changes of sharpness need no new picture: 1.5
    // gives 2, and 1.8 gives 2 as well. The longer side stays within 4096 pixels: a card 1000 wide
    // at sharpness 5 would get 8 but is held at 4.096.
    const scale = clamp(2 ** Math.ceil(Math.log2(sharpness)), 0.5, 4096 / Math.max(width, height));
    const wanted = JSON.stringify([look, width, height, scale]);
    if (wanted === this.painted) return undefined;
    this.painted = wanted;
    // Nobody waits for the last one any more.
    this.drawing.abort();
    this.drawing = new AbortController();
    const signal = AbortSignal.any([this.end.signal, this.drawing.signal]);
    const [west, south, east, north] = frame.bounds;
    const corners: readonly LngLat[] = [
      [west, south],
      [east, north],
    ];
    // The corners are asked for along with the points, because projection needs their pixels to
    // lay the outlines over the picture.
    const points = [...corners, ...this.things.flatMap(({ at }) => (at ? [at] : []))];
    const take = (picture: MapPicture) => {
      // A picture that comes after a newer wish is not kept, even if the abort was too late to
      // stop it.
      if (this.painted === wanted) this.picture = picture;
      this.draw();
    };
    const fail = () => {
      // An aborted drawing is no failure, and an older picture is still better than a note.
      if (!signal.aborted && !this.picture) this.tell('Map is unavailable right now.');
    };
    return drawMap({ ...look, frame, width, height, scale, points }, signal).then(take, fail);
  }

  sharpen(sharpness: number): void {
    if (sharpness === this.sharpness) return;
    this.sharpness = sharpness;
    this.fit();
  }

  /**
   * Runs on each change of size or sharpness. The still picture is renewed even while a live map
   * covers it, so it fits when that map closes. A card without size is skipped and waits for the
   * observer.
   */
  fit(): void {
    const { offsetWidth: width, offsetHeight: height } = this.element;
    if (width === 0 || height === 0 || this.end.signal.aborted) return;
    this.live?.show(this.liveLook, { width, height }, this.sharpness);
    const drawn = this.paint();
    if (drawn) void this.simulator.load(drawn);
  }

  destroy(): void {
    // This must come before the live map closes, since its closed callback calls draw, which then
    // finds the signal aborted and leaves the element alone.
    this.end.abort();
    this.watched.disconnect();
    this.live?.close();
  }

  show(shown: ShownSimulation): void {
    this.shown = shown;
    this.draw();
  }

  /** One scale for the whole run, so that colours move along it while time goes on. */
  private runScale({ result }: ShownSimulation): { readonly low: number; readonly high: number } {
    // The scale is kept for as long as the same result object comes in, so moving through the
    // steps of a run does not work it out again.
    if (this.scale?.result === result) return this.scale;
    const { regions = [], points = [] } = this.view;
    // Fixed numbers count as well as all steps of a named series; a name that the run does not
    // have adds nothing.
    const all = [...regions, ...points].flatMap(({ value }) =>
      typeof value === 'number' ? [value] : Object.hasOwn(result.series, value) ? (result.series[value] ?? []) : [],
    );
    let [low, high] = [Infinity, -Infinity];
    for (const value of all) if (Number.isFinite(value)) [low, high] = [Math.min(low, value), Math.max(high, value)];
    if (low > high) [low, high] = [0, 1];
    // The two ends must differ, because drawnThings divides by their distance. If all values are
    // 5, the scale runs from 5 to 6 and each fraction is 0; without any finite value it runs from
    // 0 to 1.
    this.scale = { result, low, high: high - low < 1e-12 ? low + 1 : high };
    return this.scale;
  }

  private drawnThings(shown: ShownSimulation): Drawn[] {
    const { spec, result, step } = shown;
    const { low, high } = this.runScale(shown);
    return this.things.map((thing) => {
      const value = boundValue(result, thing.value, step);
      // The last part turns NaN into 0, so a value that is no number gets the lowest colour and
      // size.
      const fraction = clamp((value - low) / (high - low), 0, 1) || 0;
      const display = formatValue(value, formatOf(spec, typeof thing.value === 'string' ? thing.value : '', this.view));
      // Points begin at 0.55 of the ramp, so that small ones still stand out from the land. On a
      // scale from 0 to 100 the value 25 has the fraction 0.25: a region gets the shade 0.25, a
      // point 0.55 + 0.1125 = 0.6625 and the radius 5 + 19 * 0.5 = 14.5. The root keeps large
      // values from covering too much.
      const shade = this.isOfRegions ? fraction : 0.55 + 0.45 * fraction;
      return { ...thing, display, color: rampColor(this.view.ramp, shade), radius: 5 + 19 * Math.sqrt(fraction) };
    });
  }

  private get liveLook(): MapLook {
    // Only regions are coloured by the live map itself. Points are buttons in the overlay, in both
    // states of the card.
    const things = this.shown && this.isOfRegions ? this.drawnThings(this.shown) : [];
    const colors = Object.fromEntries(things.map(({ name, color }) => [name, color]));
    return { ...this.look, regions: this.features, colors, regionOpacity };
  }

  private get camera(): Camera {
    // Without a live map, places come from the picture, keyed by the coordinates as text, such as
    // "13.4,52.52". The same text must be used wherever a place is looked up.
    return this.live ?? { placeOf: (at) => this.picture?.places.get(String(at)) };
  }

  private draw(): void {
    const { shown, live, picture, note, camera, opened } = this;
    if (!shown || this.end.signal.aborted) return;
    const things = this.drawnThings(shown);
    const { offsetWidth: width, offsetHeight: height } = this.element;
    live?.show(this.liveLook, { width, height }, this.sharpness);
    // The open card is found again by name at each drawing, so its value follows the time. If two
    // points share a label, the first one gives the value.
    const card = opened && things.find(({ name }) => name === opened.name);
    const hasMap = !note && things.length > 0;
    // Picture and live map take turns: the picture's canvas and the outlines in SVG are there only
    // while no live map is, since that one draws its regions from liveLook.
    render(
      html`<div class="map-view" @pointerdown=${this.press} @wheel=${(event: WheelEvent) => this.live?.passOn(event)}>
        ${live ? nothing : (picture?.canvas ?? nothing)}${live?.container ?? nothing}
        ${picture && !live && this.isOfRegions ? this.regions(things, picture) : nothing}
        <div class="map-overlay">
          ${hasMap && (live || picture) && !this.isOfRegions ? things.map((thing) => this.point(thing, camera)) : nothing}
          ${
            card && opened
              ? html`<div class="map-anchor map-card-place" ${anchored(camera, opened.at)}><div class="map-card is-control is-close" role="status"><h3>${card.name}</h3><b>${card.display}</b></div></div>`
              : nothing
          }
        </div>
        ${hasMap && !this.simulator.isPicture ? html`<div class="map-controls is-right">${toolButton('Reset view', 'refresh', () => this.resetView())}</div>` : nothing}
        ${note ? html`<p class="map-problem" role="status">${note}</p>` : nothing}
        ${hasMap ? html`<div class="sim-legend"><span>${this.ends(shown)[0]}</span><i style="background: linear-gradient(to right, ${shadesOf(rampName(this.view.ramp), 7).join()})"></i><span>${this.ends(shown)[1]}</span></div>` : nothing}
        <small class="map-source">${(live ?? picture)?.attribution ?? nothing}</small>
      </div>`,
      this.element,
    );
  }

  /** What the lightest and the darkest colour stand for. */
  private ends(shown: ShownSimulation): readonly [string, string] {
    const { regions = [], points = [] } = this.view;
    // The legend has one format for all, taken from the first region or point.
    const [first] = [...regions, ...points];
    const format = formatOf(shown.spec, typeof first?.value === 'string' ? first.value : '', this.view);
    const { low, high } = this.runScale(shown);
    return [formatValue(low, format), formatValue(high, format)];
  }

  private regions(things: readonly Drawn[], picture: MapPicture): unknown {
    const onto = this.projection(picture);
    if (!onto) return nothing;
    const isDark = this.simulator.look.theme === 'dark';
    return svg`<svg class="sim-regions" aria-hidden="true" stroke=${isDark ? '#ffffff' : '#5b6472'}><g transform="matrix(${onto.join(' ')})">
      ${things.map(({ outline, color }) => svg`<path d=${outlinePath(outline as RegionFeature)} fill=${color} />`)}
    </g></svg>`;
  }

  /** Converts the units of the outlines to pixels of the card. */
  private projection({ places }: MapPicture): readonly [number, number, number, number, number, number] | undefined {
    const [west, south, east, north] = this.frame.bounds;
    const [low, high] = [places.get(String([west, south])), places.get(String([east, north]))];
    if (!low || !high) return undefined;
    const [from, to] = [flat([west, south]), flat([east, north])];
    // Two known corners are enough, as both sides use the same flat map and one scale serves both
    // directions. If longitude 0 lies at x = 50 and longitude 90 at x = 550, the scale is 500 /
    // 250 = 2, and longitude 45 lands at 125 * 2 + 50 = 300.
    const scale = (high.x - low.x) / (to[0] - from[0]);
    return [scale, 0, 0, scale, low.x - scale * from[0], low.y - scale * from[1]];
  }

  private point({ name, at, color, radius, display }: Drawn, camera: Camera): unknown {
    const open = () => this.open({ name, at: at as LngLat });
    return html`<div class="map-anchor" ${anchored(camera, at as LngLat)}>
      <button class="sim-point" style="--radius: ${radius.toFixed(1)}px; --color: ${color}" aria-label="${name} ${display}" @click=${open}></button>
    </div>`;
  }

  private open(opened: typeof this.opened): void {
    // A second click on the same thing closes its card, and so does a press on the live map that
    // hits nothing with a name.
    this.opened = opened?.name === this.opened?.name ? undefined : opened;
    this.draw();
  }

  /** A press on the land begins to move it, as on any map. */
  private readonly press = async (event: PointerEvent): Promise<void> => {
    const { simulator, element } = this;
    const isOnMap = simulator.presence.isOpen && event.button === 0 && !(event.target as Element).closest('button, .is-control');
    // While the live map is being opened, live is still unset; isOpening keeps a second press from
    // opening another.
    if (!isOnMap || this.live || this.isOpening || this.note || this.things.length === 0) return;
    let isReleased = false;
    // The button may be let go before the map is ready. This is noted here, so that takeUp learns
    // whether the drag is still going on.
    addEventListener('pointerup', () => (isReleased = true), { once: true, capture: true });
    this.isOpening = true;
    try {
      const live = await LiveMap.open({
        ground: element,
        look: this.liveLook,
        room: { width: element.offsetWidth, height: element.offsetHeight },
        frame: this.frame,
        sharpness: this.sharpness,
        isHeld: () => simulator.presence.isInUse,
        placeInTurned: (at) => (simulator.angle && !simulator.presence.isFocused ? this.placeInCard(at) : undefined),
        moved: () => placeAnchors(element, this.camera),
        pressed: (at, name) => this.open(name === undefined ? undefined : { name, at }),
        left: () => this.rest(),
        points: () => [],
        closed: () => {
          this.live = undefined;
          this.draw();
        },
      });
      // While the map was opening the card may have been destroyed or the simulator left. Such a
      // map is closed at once, and a closed one is not stored.
      if (this.end.signal.aborted || !simulator.presence.isOpen) live.close();
      if (!live.isClosed) this.live = live;
      this.draw();
      this.live?.takeUp(event, isReleased);
    } catch {
      this.draw();
    } finally {
      this.isOpening = false;
    }
  };

  private placeInCard(at: Parameters<typeof placeInside>[1]): { x: number; y: number } {
    const { x, y } = placeInside(this.simulator, at);
    let [left, top] = [0, 0];
    // Adds up the offsets of the boxes between the card and the ground, less what each has
    // scrolled. With a card 100 down in a box scrolled by 40, top is 60, so a place at y = 90 in
    // the simulator is at y = 30 in the card.
    for (let box: HTMLElement | null = this.element; box && box !== this.simulator.ground; box = box.offsetParent as HTMLElement | null)
      [left, top] = [left + box.offsetLeft - (box.offsetParent?.scrollLeft ?? 0), top + box.offsetTop - (box.offsetParent?.scrollTop ?? 0)];
    return { x: x - left, y: y - top };
  }

  resetView(): void {
    this.live?.aim(this.frame, 800);
  }

  rest(): void {
    // Cleared first, so that the drawing which follows shows no card. With a live map that drawing
    // comes from its closed callback.
    this.opened = undefined;
    if (this.live) this.live.close();
    else this.draw();
  }

  /** The whole map as a picture, as at rest, for a report. */
  toCanvas(): HTMLCanvasElement | undefined {
    const { picture, shown } = this;
    if (!picture || !shown) return undefined;
    const canvas = Object.assign(document.createElement('canvas'), { width: picture.canvas.width, height: picture.canvas.height });
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    context.drawImage(picture.canvas, 0, 0);
    // Places and radii are in pixels of the card, while the canvas has more or fewer: 1600 for a
    // card 800 wide gives 2.
    const scale = canvas.width / this.element.offsetWidth;
    context.scale(scale, scale);
    const things = this.drawnThings(shown);
    const onto = this.projection(picture);
    for (const { outline, at, color, radius } of things) {
      context.fillStyle = color;
      if (outline && onto) {
        context.save();
        context.transform(...onto);
        const path = new Path2D(outlinePath(outline));
        context.globalAlpha = regionOpacity;
        // With this rule the holes of a region stay open, whichever way their rings run.
        context.fill(path, 'evenodd');
        context.globalAlpha = 1;
        // The transform widens lines too, so the width is divided by its scale to come out at 0.7
        // pixels of the card.
        context.lineWidth = 0.7 / onto[0];
        context.strokeStyle = '#5b6472';
        context.stroke(path);
        context.restore();
      }
      const place = at && picture.places.get(String(at));
      if (!place) continue;
      context.globalAlpha = 0.75;
      context.beginPath();
      context.arc(place.x, place.y, radius, 0, 2 * Math.PI);
      context.fill();
      context.globalAlpha = 1;
      Object.assign(context, { lineWidth: 1.5, strokeStyle: '#ffffff' });
      context.stroke();
    }
    return canvas;
  }

  /** What stands below it there. */
  get caption(): string {
    if (this.note || !this.shown || this.things.length === 0) return '';
    const [least, most] = this.ends(this.shown);
    return `Scale: ${least} to ${most}`;
  }
}

/**
 * Only the own keys of RAMPS count, so an unknown name, or an inherited one such as "toString",
 * falls back to Blues.
 */
const rampName = (ramp = ''): Ramp => (Object.hasOwn(RAMPS, ramp) ? (ramp as Ramp) : 'Blues');

const shades = new Map<Ramp, readonly string[]>();

export function rampColor(ramp: string | undefined, fraction: number): string {
  const name = rampName(ramp);
  // With 101 shades the index is the rounded percentage: 0.6625 gives shade 66. They are made once
  // for each ramp, as every drawing asks for a colour for each thing.
  const all = shades.get(name) ?? shadesOf(name, 101);
  shades.set(name, all);
  return all[Math.round(clamp(fraction, 0, 1) * 100)] as string;
}

/** A place on the flat map, where the world is 1000 wide. */
function flat([longitude, latitude]: LngLat): [x: number, y: number] {
  // The Mercator projection, which has no end at the poles, hence the limit of 85 degrees. North
  // is negative because y grows downwards: longitude 90, latitude 60 gives about 250 and -209.6.
  const north = Math.log(Math.tan(Math.PI / 4 + (clamp(latitude, -85, 85) * Math.PI) / 360));
  return [(longitude / 360) * 1000, (-north / (2 * Math.PI)) * 1000];
}

/**
 * Keyed by the geometry object, so a path is built once, however often the colours change, and can
 * go when the geometry does.
 */
const paths = new WeakMap<object, string>();

function outlinePath({ geometry }: RegionFeature): string {
  const known = paths.get(geometry);
  if (known !== undefined) return known;
  // A single polygon is wrapped to look like one of many, so both kinds take the same way. Each
  // ring, holes included, becomes a closed part of one path, such as "M250.000 -209.600L…Z".
  const polygons = geometry.type === 'Polygon' ? [geometry.coordinates] : geometry.coordinates;
  const rings = polygons.flatMap((polygon) =>
    polygon.map(
      (ring) =>
        `M${ring
          .map((at) =>
            flat(at)
              .map((value) => value.toFixed(3))
              .join(' '),
          )
          .join('L')}Z`,
    ),
  );
  const path = rings.join('');
  paths.set(geometry, path);
  return path;
}
