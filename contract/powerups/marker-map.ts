import type { LngLat, PlaceType } from '../maps.ts';
import { isRecord } from '../plain-data.ts';
import type { DocumentChanges } from './document.ts';
import { takeOut } from './lists.ts';
import { giveIds, recordsOf, tidyTexts } from './planning.ts';

export interface Marker {
  id: string;
  coordinates: LngLat;
  title?: string;
  description?: string;
  /** The emoji in the place of a pin. */
  emoji?: string;
  color?: string;
  /** How near one looks at it. */
  geoType?: PlaceType | '';
}

export interface MarkerMap {
  /** The title of the list. */
  title?: string;
  markers: Marker[];
}

export const plainFace = '📍';
export const markerFace = ({ emoji }: Pick<Marker, 'emoji'>): string => emoji || plainFace;
export const markerName = ({ title }: Pick<Marker, 'title'>): string => title || 'Untitled';

/** Throws when the value is none. What this version does not know stays in it. */
export function readMarkerMap(value: unknown): MarkerMap {
  if (!isRecord(value)) throw new TypeError('This is no map');
  const markers = recordsOf(value.markers);
  giveIds(markers, 'marker');
  for (const marker of markers) tidyTexts(marker, 'title', 'description', 'emoji', 'color', 'geoType');
  return { ...value, markers: markers.filter(hasPlace) } as unknown as MarkerMap;
}

const hasPlace = ({ coordinates }: Record<string, unknown>) =>
  Array.isArray(coordinates) && coordinates.length >= 2 && coordinates.slice(0, 2).every((degrees) => Number.isFinite(degrees));

/** All that can be done to the map. A marker that is gone by then is left alone. */
export const markerMapChanges = {
  /** Answers the id of the new one. With `applyToAll`, all take its emoji. */
  addmarker({ markers }: MarkerMap, { marker, applyToAll }: { marker: Omit<Marker, 'id'>; applyToAll?: boolean }): string {
    const id = crypto.randomUUID();
    markers.push({ ...marker, id });
    if (applyToAll && marker.emoji) faceAll(markers, marker.emoji);
    return id;
  },
  /** Changes only the given fields. With `applyToAll` all markers take the emoji, and nothing else changes. */
  editmarker({ markers }: MarkerMap, { id, marker, applyToAll }: { id: string; marker: Partial<Marker>; applyToAll?: boolean }): void {
    const found = markers.find((each) => each.id === id);
    if (found && applyToAll && marker.emoji) faceAll(markers, marker.emoji);
    else Object.assign(found ?? {}, marker, { id });
  },
  delmarker: ({ markers }: MarkerMap, { id }: { id: string }): void => void takeOut(markers, id),
  clearmarkers(map: MarkerMap): void {
    map.markers = [];
  },
  settitle(map: MarkerMap, { title }: { title: string }): void {
    map.title = title;
  },
  /** Puts a generated map in its place. */
  genmaps(map: MarkerMap, { title, markers }: { title?: string; markers: readonly (Omit<Marker, 'id'> & { id?: string })[] }): void {
    if (title || map.title) map.title = title ?? '';
    map.markers = markers.map((marker) => ({ ...marker, id: marker.id || crypto.randomUUID() }));
  },
} satisfies DocumentChanges<MarkerMap>;

function faceAll(markers: readonly Marker[], emoji: string): void {
  for (const marker of markers) marker.emoji = emoji;
}
