import type { DescribedScene } from '#contract/powerups/video.ts';

/** A scene as a model has described it. `thing` is what an illustration is looked for by. */
export type SceneDraft = DescribedScene & { readonly thing?: string };

type Layout = SceneDraft['layout'];

/** In letters: more than that nobody reads while they listen, and the last line is a button. */
const longestLine = (layout: Layout) => (layout === 'end' ? 28 : 48);

/** "18%", "$1,200", and no time or date. */
export const isFigure = (text: string): boolean => /^[^\p{L}\d]{0,3}\d[\d.,\s]*[^\p{L}\d:]{0,2}$/u.test(text);

/** Without what a small model writes because there was room for it, in a layout that suits the rest. */
export function tidyScene({ layout, heading, lines: written, say, photo, thing }: SceneDraft): SceneDraft {
  const lines = worthReading(written, heading, longestLine(layout));
  const unseen = { say, photo, thing };
  // The number of a scene may be named last.
  const figure = /\d/.test(heading) || lines.length > 2 || layout === 'quote' ? undefined : lines.find(isFigure);
  if (figure) return { ...unseen, layout: 'number', heading: figure, lines: [heading] };
  return { ...unseen, layout: layoutFor(layout, heading, lines), heading, lines };
}

/** Those that say something new. Of a long one its first sentence is left, if that is short. */
function worthReading(lines: readonly string[], heading: string, longest: number): string[] {
  const told = [heading.toLowerCase()];
  return lines.flatMap((line) => {
    const short = (line.length > longest ? (/^.+?[.!?](?= )/.exec(line)?.[0] ?? '') : line).trim();
    const isKnown = told.some((each) => each.includes(short.toLowerCase()));
    told.push(short.toLowerCase());
    return isKnown || short.length > longest ? [] : [short];
  });
}

/** The one that was named, if there is a number or a sentence for it. */
function layoutFor(named: Layout, heading: string, lines: readonly string[]): Layout {
  const usual = lines.length > 1 ? 'points' : 'picture';
  const suits = { number: /\d/.test(heading), quote: / .* /.test(heading), title: true, end: true, points: false, picture: false };
  return suits[named] ? named : usual;
}
