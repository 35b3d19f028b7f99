import { cutText } from '../cut-text.ts';
import { plainName } from '../maps.ts';
import { firstNumber } from '../numbers.ts';
import { isRecord } from '../plain-data.ts';
import { localCell, settleCells } from '../settle-cells.ts';
import type { DocumentChanges } from './document.ts';
import { giveIds, recordsOf, tidyTexts } from './planning.ts';
import { shadeRows, shadesOf } from './region-colors.ts';

export interface Region {
  /** The name in the form that is compared: two who add the same region have added one. */
  id: string;
  name: string;
  /** An ISO code, which may stand in the place of the name. */
  iso?: string;
  /** The level on which the region is looked up, if that is not the map's own. */
  level?: string;
  value?: number;
  /** A colour like #3b82f6. */
  color?: string;
  /** The user has picked it for this region: no palette shades it along with the others. */
  isPicked?: boolean;
  category?: string;
  description?: string;
}

export type NewRegion = Omit<Region, 'id'>;

export interface LegendEntry {
  label: string;
  color: string;
}

export interface RegionMap {
  title: string;
  /** The level on which names are looked up first. */
  level: string;
  colorMode: 'categorical' | 'gradient';
  /** Empty, or what the active palette is made from: a colour or the name of a ramp. */
  paletteColor: string;
  regions: Region[];
  legend: LegendEntry[];
  settings: { showFullscreen?: boolean };
}

export const defaultRegionMapTitle = 'Regions';
/** The colours that regions without a palette take in turn. */
export const regionColors = ['#1d4ed8', '#dc2626', '#16a34a', '#f59e0b', '#7c3aed', '#db2777', '#0d9488', '#ea580c'] as const;
export const lightRegionColors = ['#deebf7', '#9ecae1', '#6baed6', '#3182bd', '#08519c', '#111827', '#6b7280', '#ffffff'] as const;

/** What a region is known by. */
export const regionKey = ({ name, iso }: Pick<Region, 'name' | 'iso'>): string => plainName(name || iso || '');

/** Throws when the value is none. What this version does not know stays in it. */
export function readRegionMap(value: unknown): RegionMap {
  const { regions, ...rest } = Object(withRegionIds(value));
  if (!Array.isArray(regions)) throw new TypeError('This is no map of regions');
  const text = (given: unknown, otherwise: string) => (typeof given === 'string' && given ? given : otherwise);
  return {
    ...rest,
    title: text(rest.title, defaultRegionMapTitle),
    level: text(rest.level, 'country'),
    colorMode: rest.colorMode === 'gradient' ? 'gradient' : 'categorical',
    paletteColor: text(rest.paletteColor, ''),
    regions,
    legend: readLegend(rest.legend),
    settings: isRecord(rest.settings) ? rest.settings : { showFullscreen: true },
  };
}

/** Stored texts have regions without ids. Each is known by its name. */
export function withRegionIds(value: unknown): unknown {
  if (!isRecord(value)) return value;
  const regions = recordsOf(value.regions).map((region): Record<string, unknown> => {
    const entry = { ...region };
    tidyTexts(entry, 'name', 'iso', 'color', 'category', 'description');
    return { ...entry, id: regionKey(entry as unknown as Region), name: entry.name || entry.iso || '' };
  });
  giveIds(regions, 'region');
  return { ...value, regions };
}

const readLegend = (legend: unknown): LegendEntry[] =>
  (Array.isArray(legend) ? legend.filter(isRecord) : []).flatMap(({ label, name, category, color }) => {
    const title = [label, name, category].find((text) => typeof text === 'string' && text);
    return typeof title === 'string' && typeof color === 'string' ? [{ label: title, color }] : [];
  });

export const findRegion = ({ regions }: Pick<RegionMap, 'regions'>, name: string): Region | undefined =>
  regions.find((region) => regionKey(region) === plainName(name));

type OfRegion = { name: string };

/** All that can be done to the map. A region that is gone by then is left alone. */
export const regionMapChanges = {
  /** One that is there already takes the new value. */
  addregions(map: RegionMap, { regions, level }: { regions: readonly NewRegion[]; level?: string }): void {
    // The regions that are there keep to their own level: Georgia is a country, and a state.
    if (level && map.regions.length === 0) map.level = level;
    const rows = regions.map((region) => ({ ...region, ...(level && level !== map.level && { level }) }));
    if (!map.paletteColor) autoColor(rows, map.regions);
    for (const { color, ...row } of rows) {
      const known = findRegion(map, row.name || row.iso || '');
      if (known) {
        Object.assign(known, row, { name: known.name });
        if (!row.level) delete known.level;
      }
      if (!known) map.regions.push({ ...row, ...(color && !map.paletteColor && { color }), id: regionKey(row) });
    }
    shadeAnew(map);
  },
  /** Changes only the given fields. Another name makes another region of it. */
  editregion(map: RegionMap, { name, region }: OfRegion & { region: Partial<NewRegion> }): void {
    for (const found of map.regions.filter((each) => regionKey(each) === plainName(name))) {
      if (region.name && regionKey(region as NewRegion) !== regionKey(found)) found.iso = '';
      Object.assign(found, region);
      for (const key of ['value', 'iso'] as const) if (found[key] === undefined || found[key] === '') delete found[key];
      found.id = regionKey(found);
      if (region.color) found.isPicked = true;
    }
    if ('value' in region) shadeAnew(map);
  },
  deleteregion(map: RegionMap, { name }: OfRegion): void {
    map.regions = map.regions.filter((region) => regionKey(region) !== plainName(name));
  },
  clearregions(map: RegionMap): void {
    map.regions = [];
  },
  /** Shades all regions from a colour or a ramp. */
  palettechange(map: RegionMap, { color }: { color: string }): void {
    if (!color) return;
    Object.assign(map, { paletteColor: color, colorMode: 'gradient', legend: [] });
    shadeRows(map.regions, color);
    for (const region of map.regions) delete region.isPicked;
  },
  settitle(map: RegionMap, { title }: { title: string }): void {
    map.title = title;
  },
  /** Puts a generated map in its place. */
  genmapregions(map: RegionMap, { regions, ...rest }: Partial<Omit<RegionMap, 'regions'>> & { regions: readonly NewRegion[] }): void {
    const { title, level, colorMode, legend, paletteColor } = readRegionMap({ ...rest, regions: [] });
    Object.assign(map, { title, level, colorMode, legend, paletteColor: '', regions: [] });
    const rows = regions.map((region) => ({ ...region, id: regionKey(region) }));
    const known = new Set<string>();
    map.regions = rows.filter(({ id }) => known.size < known.add(id).size);
    autoColor(
      map.regions.filter(({ color }) => !color),
      map.regions,
    );
    regionMapChanges.palettechange(map, { color: paletteColor });
  },
  /** Takes a map that the AI has changed. Colours that no palette has given stay, unless all are to have other `shades`. */
  rewrite(map: RegionMap, { title, regions, shades }: { title: string; regions: readonly NewRegion[]; shades?: string }): void {
    const known = new Set<string>();
    const rows = regions.map((region) => ({ ...region, id: regionKey(region) })).filter(({ id }) => known.size < known.add(id).size);
    const isPicked = ({ id, color }: Region) => map.regions.some((old) => old.isPicked && old.id === id && old.color === color);
    Object.assign(map, { title, regions: rows.map((region) => (isPicked(region) ? { ...region, isPicked: true } : region)) });
    if (shades) regionMapChanges.palettechange(map, { color: shades });
    else if (map.paletteColor) shadeAnew(map);
    else
      autoColor(
        map.regions.filter(({ color }) => !color),
        map.regions,
      );
  },
} satisfies DocumentChanges<RegionMap>;

/** Shades all regions by their values as they are now, but for those that have a colour of their own. */
function shadeAnew({ regions, paletteColor }: RegionMap): void {
  if (!paletteColor) return;
  const shades = new Set([3, 4, 5, 6, 7].flatMap((count) => shadesOf(paletteColor, count)));
  const shaded = shadeRows(
    regions.map(({ value }) => ({ ...(value !== undefined && { value }), color: '' })),
    paletteColor,
  );
  for (const [index, region] of regions.entries()) {
    // Older maps do not say what was picked.
    const isOwn = region.isPicked || (region.color && !shades.has(region.color));
    if (!isOwn) region.color = shaded[index]?.color ?? '';
  }
}

/** One colour for each category, or else for each region; first those that nothing has yet. */
function autoColor(rows: readonly NewRegion[], others: readonly NewRegion[]): void {
  const ofCategories = new Map(others.flatMap(({ category, color }) => (category && color ? [[category, color] as const] : [])));
  const used = others.map(({ color }) => color);
  for (const row of rows) {
    const counts = regionColors.map((color) => used.filter((each) => each === color).length);
    const next = regionColors[counts.indexOf(Math.min(...counts))] as string;
    row.color = ofCategories.get(row.category ?? '') ?? next;
    if (row.category) ofCategories.set(row.category, row.color);
    used.push(row.color);
  }
}

export const MAX_PASTE_ROWS = 500;

export interface Pasted {
  readonly rows: readonly NewRegion[];
  readonly skipped: number;
  readonly isTruncated: boolean;
}

/** One region in each line, with its value after a tab, a comma or a semicolon. */
export function parsePaste(text: string): Pasted {
  const rows = parseRows(text.split('\n').filter((line) => line.trim()));
  const named = rows.filter(({ name }) => name);
  return { rows: named.slice(0, MAX_PASTE_ROWS), skipped: rows.length - named.length, isTruncated: named.length > MAX_PASTE_ROWS };
}

/** A line that names a region. What that lies in may stand after the name: "Georgia, USA, 12". */
const entry = /^([^\t,;]*(?:,(?=[^\t,;\d]*\p{L})[^\t,;\d]*(?=[\t,;]|$))*)(?:[\t,;]([^\t;]*))?/u;

export const parseRow = (line: string): NewRegion => parseRows([line])[0] ?? { name: '' };

/** The values tell each other how they are meant. */
function parseRows(lines: readonly string[]): NewRegion[] {
  const parts = lines.map((line) => entry.exec(line.trim()) ?? []);
  const values = settleCells(parts.map(([, , given = '']) => [given]));
  return parts.map(([, name = ''], index) => {
    const value = firstNumber(values[index]?.[0] ?? '');
    return { name: cutText(name.trim(), 120), ...(value !== undefined && { value }) };
  });
}

/** A region as users write it in one field: its name and its value. */
export const regionEntry = ({ name, value }: Pick<Region, 'name' | 'value'>): string =>
  value === undefined ? name : `${name}, ${localCell(String(value))}`;
