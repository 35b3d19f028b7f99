import { QZ_Global } from '#common/QZ_Global.ts';
import { fetchFromService } from '#common/remote.ts';
import {
  type AskedRegion,
  type FoundPlace,
  type FoundRegions,
  type MapSource,
  mapTokenPath,
  placesPath,
  regionsPath,
  tilesPath,
} from '#contract/maps.ts';
import { MapToken, openProjectId } from './MapToken.ts';

/** The token with which maps get the world from the service. */
export const token = new MapToken(async (projectId, signal) => {
  const response = await askServer(`${mapTokenPath}?board=${encodeURIComponent(projectId)}`, { signal });
  return ((await response.json()) as { token: string }).token;
});

let source: Promise<MapSource> | undefined;

/** Asks the service for the source of its maps. Rejects where there is no service; the next call asks anew. */
export function mapSource(): Promise<MapSource> {
  // A window without a project has no token, and the maps are the service's own.
  source ??= askServer(openProjectId() ? `${tilesPath}?token=` : tilesPath, { signal: AbortSignal.timeout(6000) }).then((response) =>
    response.json(),
  );
  source.catch(() => {
    source = undefined;
  });
  return source;
}

/** Loads a tile of the map; empty where there is none. */
export async function loadTile(place: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const response = await withToken(`${tilesPath}/${place}`, { signal });
  return response.arrayBuffer();
}

export async function lookUpRegions(level: string, regions: readonly AskedRegion[]): Promise<FoundRegions> {
  const body = JSON.stringify({ level, regions });
  const headers = { 'Content-Type': 'text/plain' };
  const response = await withToken(regionsPath, { method: 'POST', body, headers, signal: AbortSignal.timeout(15_000) });
  return response.json();
}

/** The best known place of that name, and others; none when it is not known. */
export async function findMapPlaces(query: string): Promise<FoundPlace[]> {
  const signal = AbortSignal.timeout(15_000);
  const response = await withToken(`${placesPath}?q=${encodeURIComponent(query)}`, { signal, headers: { Accept: 'application/json' } });
  const { others = [], ...first } = (await response.json()) as Partial<FoundPlace> & { others?: FoundPlace[] };
  return first.coordinates ? [first as FoundPlace, ...others] : [];
}

/** Asks once more with another token when the first is refused. */
async function withToken(path: string, options: RequestInit): Promise<Response> {
  if (!(await mapSource()).needsToken) return askServer(path, options);
  const ask = (text: string) => askServer(`${path}${path.includes('?') ? '&' : '?'}token=${encodeURIComponent(text)}`, options);
  const held = await token.current();
  try {
    return await ask(held);
  } catch (error) {
    if (!(error instanceof TokenRefused)) throw error;
    return ask(await token.renew(held));
  }
}

class TokenRefused extends Error {}

async function askServer(path: string, options: RequestInit): Promise<Response> {
  const response = await fetchFromService(`${QZ_Global.getNodeServerURL()}/${path}`, options);
  if (response.status === 401) throw new TokenRefused('This map needs a new token.');
  if (!response.ok) throw new Error(await response.text());
  return response;
}
