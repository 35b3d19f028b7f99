import { newDrawing } from '../../design/drawing/drawing.ts';
import { type Attributes, joinMarkup, type Markup, none, tag } from '../../design/drawing/markup.ts';

/** Attributes that have the same names and values in style sheets. */
export type MovingLook = Readonly<Record<string, string>>;

/** Something in a drawing that moves. The rest of the drawing stays as it is. */
export interface MovingPart<Moment> {
  readonly id: string;
  /** Always the same attributes. */
  readonly look: (moment: Moment) => MovingLook;
}

/** Something that cannot move, and is drawn anew when its key changes. */
export interface RedrawnPart<Moment> {
  readonly id: string;
  readonly key: (moment: Moment) => string;
  readonly draw: (moment: Moment, prefix: string) => Markup;
}

/** Something as it is at one moment, and what makes it that of any other. */
export interface Moving<Moment> {
  /** The drawing, with empty places for what is written. */
  readonly markup: Markup;
  readonly parts: readonly MovingPart<Moment>[];
  readonly writings: readonly RedrawnPart<Moment>[];
}

/** Draws things as they are at one moment, and notes how they move. */
export class MotionPen<Moment> {
  private readonly parts: MovingPart<Moment>[] = [];
  private readonly writings: RedrawnPart<Moment>[] = [];

  constructor(
    readonly prefix: string,
    private readonly moment: Moment,
  ) {}

  part(name: string, kind: string, look: (moment: Moment) => MovingLook, attributes: Attributes, ...content: readonly Markup[]): Markup {
    const id = this.prefix + kind;
    this.parts.push({ id, look });
    return tag(name, { id, ...attributes, ...look(this.moment) }, ...content);
  }

  group(kind: string, look: (moment: Moment) => MovingLook, ...content: readonly Markup[]): Markup {
    return this.part('g', kind, look, {}, joinMarkup(content));
  }

  /** Leaves a place for it. */
  written(kind: string, key: RedrawnPart<Moment>['key'], draw: RedrawnPart<Moment>['draw']): Markup {
    const id = this.prefix + kind;
    this.writings.push({ id, key, draw });
    return tag('g', { id }, none);
  }

  done(markup: Markup): Moving<Moment> {
    return { markup, parts: this.parts, writings: this.writings };
  }
}

/** The same drawing, for those who know a larger moment, in which `find` finds its own. */
export const seenIn = <Moment, Larger>({ markup, parts, writings }: Moving<Moment>, find: (larger: Larger) => Moment): Moving<Larger> => ({
  markup,
  parts: parts.map(({ id, look }) => ({ id, look: (larger) => look(find(larger)) })),
  writings: writings.map(({ id, key, draw }) => ({
    id,
    key: (larger) => key(find(larger)),
    draw: (larger, prefix) => draw(find(larger), prefix),
  })),
});

/** Joins drawings that stand in one markup, with all that moves in them. */
export const joinDrawings = <Moment>(markup: Markup, ...drawings: readonly Moving<Moment>[]): Moving<Moment> => ({
  markup,
  parts: drawings.flatMap(({ parts }) => parts),
  writings: drawings.flatMap(({ writings }) => writings),
});

/** The markup with all that is written in it. */
export const fillMarkup = <Moment>({ markup, writings }: Moving<Moment>, write: (writing: RedrawnPart<Moment>) => Markup): Markup =>
  writings.reduce<string>((text, writing) => {
    const start = `<g id="${writing.id}">`;
    return text.replace(`${start}</g>`, () => `${start}${write(writing)}</g>`);
  }, markup) as Markup;

/** The markup of a drawing as it is at a moment. */
export const atMoment = <Moment>(drawing: Moving<Moment>, moment: Moment): Markup =>
  fillMarkup(drawing, ({ id, draw }) => draw(moment, `${id}-`));

/** A drawing of its own, whose definitions stand in front of it. */
export function withDefs(prefix: string, draw: (drawing: ReturnType<typeof newDrawing>) => Markup): Markup {
  const drawing = newDrawing(prefix);
  const content = draw(drawing);
  return drawing.defs.length > 0 ? joinMarkup([tag('defs', {}, ...drawing.defs), content]) : content;
}

/** Attributes with numbers in them. */
export const number = (value: number): string => String(Math.round(value * 1e4) / 1e4 + 0);
export const inPixels = (value: number): string => `${Math.round(value * 1000) / 1000 + 0}px`;
export const blurred = (radius: number): string => (radius > 0.2 ? `blur(${inPixels(radius)})` : 'none');

// Steps of a transformation, the last of which comes first. A part always has the same ones, so that a browser can lead from each to its like.
export const translated = (x: number, y: number): string => `translate(${number(x)},${number(y)})`;
export const rotated = (degrees: number): string => `rotate(${number(degrees)})`;
export const scaled = (x: number, y = x): string => `scale(${precise(x)},${precise(y)})`;

const precise = (value: number) => Math.round(value * 1e6) / 1e6 + 0;

/** Answers again what it has answered for the same moment. */
export function oncePer<Moment extends object, Answer>(ask: (moment: Moment) => Answer): (moment: Moment) => Answer {
  let last: { moment: Moment; answer: Answer } | undefined;
  return (moment) => {
    if (last?.moment !== moment) last = { moment, answer: ask(moment) };
    return last.answer;
  };
}
