import { type FoundPlace, type PlaceType, plainName } from '#contract/maps.ts';
import { once } from '../../base/packages.ts';
import { openRegions, type Regions } from './Regions.ts';
import { readPlaces } from './world-files.ts';

export const openPlaces = once(async () => new Places(await readPlaces(), await openRegions('')));

/** Countries, regions, states and towns, by their names in many languages. */
export class Places {
  constructor(
    /** A line for each place, the best known first. It begins with its names between "|". */
    private readonly lines: Buffer,
    private readonly regions: Regions,
  ) {}

  /** The best known first. After a comma stands what it lies in: "Springfield, Illinois". Many leave the comma out: "Boston MA". */
  search(query: string, most = 5): FoundPlace[] {
    const [name = '', ...within] = query.split(',').map(plainName).filter(Boolean);
    const found = this.called(name, within, most);
    const words = name.split(' ');
    for (let count = 1; found.length === 0 && within.length === 0 && count < words.length; count++)
      found.push(...this.called(words.slice(0, -count).join(' '), [words.slice(-count).join(' ')], most));
    return found;
  }

  private called(name: string, within: readonly string[], most: number): FoundPlace[] {
    const found = this.listed(name, within, most);
    // What mostly means another town stands apart: "Kochi" is one in Japan, "Kochi, Kerala" is not.
    return found.length > 0 ? found : this.listed(`~${name}`, within, most);
  }

  private listed(name: string, within: readonly string[], most: number): FoundPlace[] {
    const found: FoundPlace[] = [];
    const wanted = `|${name}|`;
    for (let at = this.lines.indexOf(wanted); name && at >= 0 && found.length < most; ) {
      const end = this.lines.indexOf('\n', at);
      const place = readPlace(this.lines.toString('utf8', at, end < 0 ? undefined : end));
      if (within.every((area) => this.liesIn(place, area))) found.push(place);
      at = end < 0 ? end : this.lines.indexOf(wanted, end);
    }
    return townFirst(found);
  }

  private liesIn({ name, around, countrycode }: FoundPlace, area: string): boolean {
    const names = around.split(', ');
    // A town that is a state of its own, such as Berlin, does not name it twice.
    const state = names.length > 1 ? names[0] : name;
    return names.map(plainName).includes(area) || this.regions.isWithin(countrycode, state ?? '', area);
  }
}

/** Puts a town before the state that has its name: most people mean Venice, the town, but not California in Maryland. */
function townFirst(found: readonly FoundPlace[]): FoundPlace[] {
  const [first] = found;
  if (!first || first.type === 'city' || first.type === 'country') return [...found];
  const [x, y] = first.coordinates;
  const isItsTown = ({ type, countrycode, coordinates }: FoundPlace) =>
    type === 'city' && countrycode === first.countrycode && Math.hypot(coordinates[0] - x, coordinates[1] - y) < 1;
  const town = found.find(isItsTown);
  return town ? [town, ...found.filter((place) => place !== town)] : [...found];
}

function readPlace(line: string): FoundPlace {
  const [, name = '', type, countrycode = '', around = '', longitude, latitude] = line.split('\t');
  return { coordinates: [Number(longitude), Number(latitude)], name, type: type as PlaceType, countrycode, around };
}
