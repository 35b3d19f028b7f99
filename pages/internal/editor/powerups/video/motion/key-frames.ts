/** The value of a property at a time, as a share of the whole. */
export interface KeyFrameSample {
  readonly at: number;
  readonly value: string;
}

/** How far the numbers of a value may be off. Sizes are multiplied by places on the page. */
function tolerancesOf(property: string, kind: string): number[] {
  const isSize = (before: string) => /opacity|dash/.test(property) || /scale\([^)]*$/.test(before);
  return Array.from(kind.matchAll(/#/g), ({ index }) => (isSize(kind.slice(0, index)) ? 0.0005 : 0.1));
}

/** Style sheets want units where attributes have none. */
const inStyles = (property: string, value: string) =>
  property === 'transform'
    ? value.replace(/translate\(([^,]+),([^)]+)\)/g, 'translate($1px,$2px)').replace(/rotate\(([^)]+)/g, 'rotate($1deg')
    : value;

const numbers = /-?\d+(?:\.\d+)?(?:e-?\d+)?/g;

interface Read extends KeyFrameSample {
  /** The value without its numbers. Only those of one kind lead into one another. */
  readonly kind: string;
  readonly numbers: readonly number[];
}

/** How many samples one step can replace, besides those that are all alike. */
const longest = 60;

/** Key frames that lead through these values by even steps; nothing when all are the same. */
export function keyFrames(property: string, samples: readonly KeyFrameSample[]): string | undefined {
  const changing = samples.filter(({ value }, index) => value !== samples[index - 1]?.value || value !== samples[index + 1]?.value);
  if (changing.length <= 2 && changing[0]?.value === changing.at(-1)?.value) return undefined;
  const read = changing.map((sample): Read => {
    const { value } = sample;
    return { ...sample, kind: value.replace(numbers, '#'), numbers: Array.from(value.matchAll(numbers), ([number]) => Number(number)) };
  });
  const kept = [0];
  for (let last = 0; last < read.length - 1; last = kept.at(-1) as number) {
    let next = last + 1;
    const tolerances = tolerancesOf(property, read[last]?.kind ?? '');
    while (next + 1 < read.length && next - last < longest && isStraight(read, last, next + 1, tolerances)) next++;
    kept.push(next);
  }
  return kept
    .map((index) => read[index] as Read)
    .map(
      ({ at, value }, index, { length }) =>
        `${index === 0 ? 0 : index === length - 1 ? 100 : percent(at)}%{${property}:${inStyles(property, value)}}`,
    )
    .join('');
}

/** Whether all that lies between two samples lies on the straight way from one to the other. */
function isStraight(samples: readonly Read[], from: number, to: number, tolerances: readonly number[]): boolean {
  const [start, end] = [samples[from] as Read, samples[to] as Read];
  if (start.kind !== end.kind) return false;
  return samples.slice(from + 1, to).every(({ at, kind, numbers }) => {
    const share = (at - start.at) / (end.at - start.at);
    const isNear = (number: number, place: number) => {
      const [one = 0, other = 0] = [start.numbers[place], end.numbers[place]];
      return Math.abs(one + (other - one) * share - number) <= (tolerances[place] ?? 0);
    };
    return kind === start.kind && numbers.every(isNear);
  });
}

const percent = (share: number) => Math.round(share * 1e7) / 1e5;
