import { type FoundPlace, type PlaceType, plainName } from '../../../contract/maps.ts';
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

  /** The best known first. After a comma stands what it lies in: "Springfield, Illinois". */
  search(query: string, most = 5): FoundPlace[] {
    const [name = '', ...within] = query.split(',').map(plainName).filter(Boolean);
    const found: FoundPlace[] = [];
    const wanted = `|${name}|`;
    for (let at = this.lines.indexOf(wanted); name && at >= 0 && found.length < most; ) {
      const end = this.lines.indexOf('\n', at);
      const place = readPlace(this.lines.toString('utf8', at, end < 0 ? undefined : end));
      if (within.every((area) => this.liesIn(place, area))) found.push(place);
      at = end < 0 ? end : this.lines.indexOf(wanted, end);
    }
    return found;
  }

  private liesIn({ around, countrycode }: FoundPlace, area: string): boolean {
    const names = around.split(', ');
    const state = this.regions.find({ name: area }, 'state')?.properties;
    const country = this.regions.find({ name: area }, 'country')?.properties;
    return country?.i === countrycode || (state?.c === countrycode && names.includes(state.n)) || names.map(plainName).includes(area);
  }
}

function readPlace(line: string): FoundPlace {
  const [, name = '', type, countrycode = '', around = '', longitude, latitude] = line.split('\t');
  return { coordinates: [Number(longitude), Number(latitude)], name, type: type as PlaceType, countrycode, around };
}
