/*
 * Serves map tiles, region outlines and place searches, and issues the tokens that open the
 * outside servers. For tiles and places the choice is made per request: an outside server is used
 * only if it is configured and the request carries a token, which must then hold. Otherwise the
 * built-in world answers. Regions always come from the built-in data, worked out through Beside.
 */
import { PMTiles } from 'pmtiles';
import { z } from 'zod';
import { type MapSource, mapTokenPath, mostRegions, placesPath, regionsPath, tilesPath } from '#contract/maps.ts';
import { projectId, text } from '#contract/shapes.ts';
import { Beside } from '../../base/Beside.ts';
import { anybody, formPath, inProjectOrPublic, type Manager } from '../../base/manager.ts';
import { once } from '../../base/packages.ts';
import { sendPublic } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { outside, outsideSource, relayTile } from '../../stock/world/outside.ts';
import { searchPlaces } from '../../stock/world/search-places.ts';
import { readTiles } from '../../stock/world/world-files.ts';
import { MapTokens } from './MapTokens.ts';

const ownSource = { maxzoom: 6, attribution: 'Natural Earth, GeoNames' };
/**
 * Accepts one to eight digits, so the result is a whole number from 0 to 99999999; a sign, a point
 * or an exponent fails the pattern. Whether a tile exists at that place is checked in the route.
 */
const number = z
  .string()
  .regex(/^\d{1,8}$/)
  .transform(Number);
/**
 * Missing and empty differ: undefined asks for the built-in world, while "" counts as a token and
 * fails where one is checked.
 */
const token = text.optional();

/**
 * The world for maps. Our own is open to all, like fonts and artwork. Outside servers are for requests with a board's token; those without
 * one, as from a local file, get our own.
 */
export default {
  paths: {
    [`GET /${mapTokenPath}` as const]: formPath(
      { board: projectId },
      inProjectOrPublic(
        ({ service }, { id }) => ({ token: service.use(MapTokens).issue(id) }),
        (service, { id }) => ({ token: service.use(MapTokens).issue(id) }),
      ),
    ),

    [`GET /${tilesPath}` as const]: formPath(
      { token },
      anybody((_service, { token }): MapSource => {
        // Only the presence of a token matters here; it is not checked. needsToken can be true
        // while the built-in source is returned, namely when only the outside place search is
        // configured.
        const isOwn = token === undefined;
        const needsToken = !isOwn && Boolean(outside.tiles || outside.places);
        return { ...(outside.tiles && !isOwn ? outsideSource : ownSource), needsToken };
      }),
    ),

    [`GET /${tilesPath}/:z/:x/:y` as const]: formPath(
      { z: number, x: number, y: number, token },
      anybody(async (service, { z, x, y, token, reply }) => {
        // Zoom z has 2 ** z columns and rows, counted from 0. At zoom 3 they run from 0 to 7, so
        // 3/4/9 gets a 404.
        if (z > 22 || x >= 2 ** z || y >= 2 ** z) throw new Refusal('There is no such tile.', 404);
        const isOutside = outside.tiles !== '' && token !== undefined;
        // The check must come before relayTile, so that a bad token causes no request to the
        // outside server.
        if (isOutside) requireToken(service, token);
        const tile = isOutside ? await relayTile({ z, x, y }) : (await (await openWorld('')).getZxy(z, x, y))?.data;
        return tile && sendPublic(reply, 'application/x-protobuf', new Uint8Array(tile));
      }),
    ),

    [`POST /${regionsPath}` as const]: formPath(
      { level: text, regions: z.array(z.object({ name: text.optional(), iso: text.optional() })).max(mostRegions) },
      anybody(async (service, { level, regions, reply }) =>
        reply.type('application/json').send(await service.use(Beside).run('findRegions', { level, regions })),
      ),
    ),

    /** The best known place of that name, with `others`; an empty answer when there is none. */
    [`GET /${placesPath}` as const]: formPath(
      { q: text, token },
      anybody(async (service, { q, token }) => {
        // Decided by the places setting alone, so places may come from outside while tiles are
        // built in, or the reverse.
        const isOutside = outside.places !== '' && token !== undefined;
        if (isOutside) requireToken(service, token);
        const [first, ...others] = await (isOutside ? searchPlaces(q) : service.use(Beside).run('findPlaces', q));
        return first ? { ...first, others } : {};
      }),
    ),
  },
} satisfies Manager;

const openWorld = once(async () => {
  const file = await readTiles();
  // The copy into a new Uint8Array is needed: a subarray shares its memory with the whole file,
  // and its buffer would expose all of that instead of the asked range.
  const getBytes = async (offset: number, length: number) => ({ data: new Uint8Array(file.subarray(offset, offset + length)).buffer });
  return new PMTiles({ getBytes, getKey: () => 'world' });
});

/**
 * Status 401 tells an expired or altered token apart from a tile that does not exist, which gets
 * 404.
 */
function requireToken(service: Service, token: string): void {
  if (!service.use(MapTokens).holds(token)) throw new Refusal('This map needs a new token.', 401);
}
