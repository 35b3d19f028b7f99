/*
 * Turns one fill into a set of controls: a drop-down for its kind, then the colours, size or angle
 * that this kind has. The fill is one value for its owner, so each control is a small property
 * that puts its part back into a whole fill and hands that to the given `write`. Switching the
 * kind goes through `asKind`, which carries the colours over.
 */
import { html } from 'lit';
import { colorBox, dropDown, gradientBox, numberBox, type Property } from '#common/widgets/controls.ts';
import { type DesignFill, fillColors, mixHex, PATTERNS } from '#contract/powerups/design.ts';

/**
 * Patterns stand beside the other kinds in one flat list, although a fill stores them as type
 * `pattern` with a `kind` of their own.
 */
type Kind = 'none' | 'plain' | 'linear' | 'radial' | keyof typeof PATTERNS;

const letters = { plain: 'One colour', linear: 'Gradient', radial: 'Round gradient' } as const;
const areas = { none: 'None', ...letters, ...PATTERNS } as const;

const kindOf = (fill: DesignFill): Kind => {
  if (typeof fill === 'string') return fill === 'none' ? 'none' : 'plain';
  return fill.type === 'pattern' ? fill.kind : fill.type;
};

/** The same colours in another kind of fill, as far as it has them. */
function asKind(kind: Kind, fill: DesignFill): DesignFill {
  if (kind === 'none') return 'none';
  const colors = fillColors(fill);
  const first = colors[0] ?? '#94a3b8';
  // With a single colour, a paler mix of it serves as the second, so that a gradient or pattern is
  // visible at once.
  const last = colors.length > 1 ? (colors.at(-1) as string) : mixHex(first, '#ffffff', 0.6);
  if (kind === 'plain') return first;
  // From a gradient of red to blue comes a blue pattern on red ground.
  if (kind !== 'linear' && kind !== 'radial') return { type: 'pattern', kind, color: last, bg: first, size: 24 };
  // Between linear and radial all stops stay, the middle ones too. From other fills come two
  // stops, with the index as the position: 0 and 1.
  const stops = typeof fill === 'object' && fill.type !== 'pattern' ? fill.stops : [first, last].map((c, o) => ({ o, c }));
  return { type: kind, angle: 180, stops };
}

export interface FillOptions {
  /** Offered in the pickers. */
  readonly palette: readonly string[];
  /** Letters have no patterns, and always a colour. */
  readonly isForLetters?: boolean;
}

/** A colour, a gradient or a pattern, each with what belongs to it. */
export function fillControls(label: string, property: Property<DesignFill>, { palette, isForLetters = false }: FillOptions): unknown {
  const { value: fill, write, preview } = property;
  // `preview` is passed on only where the owner has one, so that controls can tell whether values
  // can be tried out.
  const part = <Value>(value: Value, make: (value: Value) => DesignFill): Property<Value> => ({
    value,
    write: (next) => write(make(next)),
    ...(preview && { preview: (next: Value) => preview(make(next)) }),
  });
  const kind: Property<Kind> = {
    value: fill === undefined ? undefined : kindOf(fill),
    // Where the selected fills differ, there is none to start from, so all get the same new one,
    // made from a fixed grey.
    write: (next) => write(asKind(next, fill ?? '#94a3b8')),
  };
  const kinds = dropDown<Kind>(
    `${label}: kind`,
    kind,
    (isForLetters ? letters : areas) as typeof areas,
    fill === 'none' ? { width: 'wide' } : {},
  );
  return [html`<span class="qz-label is-wide">${label}</span>`, kinds, partsOf()];

  function partsOf(): unknown {
    if (fill === 'none') return '';
    // Differing fills show an empty picker, and a colour picked there becomes the plain fill of
    // all.
    if (fill === undefined || typeof fill === 'string') return colorBox(label, part(fill ?? '', String), { palette });
    if (fill.type === 'pattern') {
      // Pickers know "no colour" as an empty text, the fill as `none`; the write below turns it
      // back.
      const bg = fill.bg === 'none' ? '' : fill.bg;
      return [
        numberBox(
          'Size',
          part(fill.size, (size) => ({ ...fill, size })),
          { min: 4, max: 400 },
        ),
        colorBox(
          'Pattern',
          part(fill.color, (color) => ({ ...fill, color })),
          { palette },
        ),
        colorBox(
          'Ground',
          part(bg, (color) => ({ ...fill, bg: color || 'none' })),
          { palette, whenEmpty: 'None' },
        ),
      ];
    }
    const { stops } = fill;
    // Both `at` and `with` count from the end for -1, so this serves the first and the last stop,
    // and those between stay.
    const stop = (at: number) =>
      part(stops.at(at)?.c ?? '', (c) => ({ ...fill, stops: stops.with(at, { ...(stops.at(at) as (typeof stops)[number]), c }) }));
    // Colours swap ends while the positions stay: a, b, c at 0, 0.3, 1 become c, b, a at 0, 0.3,
    // 1.
    const exchange = () => write({ ...fill, stops: stops.map((each, index) => ({ o: each.o, c: stops.at(-1 - index)?.c ?? each.c })) });
    // Brings any stored angle into the range of the box: -90 shows as 270, and 450 as 90.
    const angle = part(((fill.angle % 360) + 360) % 360, (angle) => ({ ...fill, angle }));
    return [
      fill.type === 'linear' ? numberBox('Angle', angle, { max: 360, unit: '°', icon: 'angle' }) : html`<span></span>`,
      gradientBox(label, [stop(0), stop(-1)], exchange, { palette }),
    ];
  }
}
