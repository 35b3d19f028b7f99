/*
 * Finds the emoji that best illustrates a text, by comparing words. Names of the table below and
 * names from the emoji pack are cut into words by the same function as the text, so that case,
 * hyphens and a plural "s" make no difference. A name counts only if the text has all its words;
 * then the longest name wins, and after that the one whose first word comes earliest. Callers pass
 * the paths that they already show, which lets the next best name take over.
 */
import { assetPath } from '#contract/artwork.ts';
import { once } from '../base/packages.ts';
import { readPack } from '../managers/artwork/sources.ts';

/** Things whose emoji has another name. */
const drawnAs = {
  ...{ party: 'party-popper', festival: 'confetti-ball', birthday: 'birthday-cake', cake: 'birthday-cake', gift: 'wrapped-gift' },
  ...{ present: 'wrapped-gift', medal: '1st-place-medal', music: 'musical-notes', band: 'guitar', concert: 'microphone' },
  ...{ theatre: 'performing-arts', film: 'clapper-board', video: 'clapper-board', game: 'game-die', 'video game': 'video-game' },
  ...{ football: 'soccer-ball', ball: 'soccer-ball', playground: 'playground-slide', car: 'automobile', parking: 'automobile' },
  ...{ bike: 'bicycle', ship: 'sailboat', boat: 'sailboat', map: 'world-map', globe: 'globe-showing-europe-africa' },
  ...{ world: 'globe-showing-europe-africa', suitcase: 'luggage', beach: 'beach-with-umbrella', summer: 'sun', snow: 'snowflake' },
  ...{ winter: 'snowflake', moon: 'crescent-moon', water: 'droplet', tree: 'deciduous-tree', forest: 'evergreen-tree' },
  ...{ park: 'national-park', flower: 'sunflower', plant: 'potted-plant', leaf: 'herb', soil: 'seedling', garden: 'house-with-garden' },
  ...{ shovel: 'pick', bee: 'honeybee', honey: 'honey-pot', bakery: 'croissant', burger: 'hamburger', apple: 'red-apple' },
  ...{ vegetable: 'carrot', salad: 'green-salad', coffee: 'hot-beverage', café: 'hot-beverage', tea: 'teacup-without-handle' },
  ...{ drink: 'tropical-drink', barbecue: 'meat-on-bone', grill: 'meat-on-bone', restaurant: 'fork-and-knife-with-plate' },
  ...{ food: 'fork-and-knife-with-plate', meal: 'fork-and-knife-with-plate', kitchen: 'cooking', office: 'office-building' },
  ...{ building: 'office-building', company: 'office-building', home: 'house', shop: 'convenience-store', store: 'convenience-store' },
  ...{ market: 'circus-tent', city: 'cityscape', 'building site': 'building-construction', book: 'open-book', list: 'clipboard' },
  ...{ date: 'calendar', clock: 'alarm-clock', time: 'alarm-clock', hourglass: 'hourglass-not-done', computer: 'laptop' },
  ...{ phone: 'mobile-phone', app: 'mobile-phone', letter: 'envelope', email: 'envelope', invitation: 'envelope' },
  ...{ 'speech bubble': 'speech-balloon', question: 'red-question-mark', 'check mark': 'check-mark-button', reminder: 'bell' },
  ...{ lock: 'locked', tool: 'hammer-and-wrench', workshop: 'hammer-and-wrench', carpentry: 'carpentry-saw', saw: 'carpentry-saw' },
  ...{ 'magnifying glass': 'magnifying-glass-tilted-left', search: 'magnifying-glass-tilted-left', craft: 'scissors' },
  ...{ money: 'money-bag', price: 'label', discount: 'label', sale: 'label', 'shopping bag': 'shopping-bags', parcel: 'package' },
  ...{ delivery: 'delivery-truck', truck: 'delivery-truck', chart: 'chart-increasing', graph: 'chart-increasing', target: 'bullseye' },
  ...{ growth: 'chart-increasing', revenue: 'chart-increasing', goal: 'bullseye', puzzle: 'puzzle-piece', idea: 'light-bulb' },
  ...{ people: 'busts-in-silhouette', team: 'busts-in-silhouette', colleague: 'busts-in-silhouette', customer: 'busts-in-silhouette' },
  ...{ family: 'people-hugging', children: 'child', volunteer: 'raised-hand', grandmother: 'old-woman', grandma: 'old-woman' },
  ...{ heart: 'red-heart', medicine: 'pill', doctor: 'stethoscope', shoe: 'running-shoe', sneaker: 'running-shoe', gym: 'running-shoe' },
  ...{ hiking: 'hiking-boot', shirt: 't-shirt', palette: 'artist-palette', paint: 'artist-palette', recycling: 'recycling-symbol' },
  ...{ recycle: 'recycling-symbol', electricity: 'high-voltage', energy: 'high-voltage', yoga: 'person-in-lotus-position' },
  ...{ bin: 'wastebasket', trash: 'wastebasket', waste: 'wastebasket', 'waving hand': 'waving-hand', welcome: 'waving-hand' },
} as const;

/**
 * A word of more than three characters loses a final "s", unless another "s" stands before it:
 * "cakes" becomes "cake", while "glass" and "bus" stay. The result need not be a real word, as
 * names and texts go through the same cut.
 */
const wordsOf = (text: string): string[] =>
  (text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []).map((word) => (word.length > 3 ? word.replace(/(?<!s)s$/, '') : word));

/** Each with the words of its name. Signs and flags illustrate nothing. */
const pictures = once(async () => {
  const { entries } = await readPack('emoji');
  // Only entries of the pack are tested for their category. What the table above names is offered
  // in any case, even the recycling symbol.
  const things = entries.filter(({ c }) => !/symbol|flag/i.test(c)).map(({ l, n }) => [l, n.replace('.svg', '')] as const);
  // The table comes first, and the sort below is stable: where a name of the pack has the same
  // words, the table's file wins until it has been shown.
  return [...Object.entries(drawnAs), ...things].map(([name, file]) => ({ file, words: wordsOf(name ?? '') }));
});

/**
 * The path of an emoji that a text names as a whole, and that is not in `shown` yet; nothing where there is none. What has only a part of
 * its name there would show something else: a baby bottle for a plastic one.
 */
export async function illustrationFor(text: string, shown: ReadonlySet<string>): Promise<string | undefined> {
  // Keeps the order of the text, which later decides between names of equal length.
  const wanted = wordsOf(text);
  // `every` is true for an empty list, so a name without letters or digits would fit any text if
  // its length were not checked. The words may stand anywhere in the text, in any order.
  const named = (await pictures(''))
    .filter(({ words }) => words.length > 0 && words.every((word) => wanted.includes(word)))
    .map(({ file, words: [first = '', ...more] }) => ({ path: assetPath('illustrations', 'emoji', `${file}.svg`), first, more }))
    .filter(({ path }) => !shown.has(path));
  // For "A video game for the party", "video game" has one word more than "video", "game" or
  // "party" and comes first. Among the single words, "video" at position 1 goes before "party" at
  // 5. With no name left, the result is undefined.
  return named.toSorted((one, other) => other.more.length - one.more.length || wanted.indexOf(one.first) - wanted.indexOf(other.first))[0]
    ?.path;
}
