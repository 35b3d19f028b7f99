/*
 * Builds the page's own sections: its background, and a description of style and recurring figures
 * for generated pictures. Background controls work with the page as it was drawn and can preview a
 * value before it is stored. The look has no preview, and its writes apply a change to the look
 * that the page has at that moment, so that a change by somebody else in between is not
 * overwritten. Members of the cast are found by their id, which also gives the name shown for
 * them.
 */
import { nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { slider, textArea, textField } from '#common/widgets/controls.ts';
import { castId, type DesignFill, type DesignPage, type designChanges } from '#contract/powerups/design.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import type { Design } from '../Design.ts';
import { fillControls } from './fill-controls.ts';
import { wideButton } from './shapes.ts';

const wide = { width: 'wide' } as const;
/**
 * At this number the field for a new member goes away; members that exist already are all shown.
 */
const mostMembers = 4;

type Look = NonNullable<DesignPage['look']>;
type Cast = NonNullable<Look['cast']>;

/** The ground of the page, and how the pictures on it look that AI makes. */
export function pageSections(design: Design, page: DesignPage, palette: readonly string[]): TitledSection[] {
  return [
    ['ground', 'Background', ground(design, page, palette)],
    // A local file has none made.
    ...(qz_main.FILEMODE ? [] : [['look', 'Look of the pictures', look(design, page)] as const]),
  ];
}

function ground(design: Design, { bg, bgImg }: DesignPage, palette: readonly string[]): unknown[] {
  // `make` names just the fields to change, and serves both the stored change and the preview, so
  // the two cannot drift apart.
  const fields = <Value>(value: Value, make: (value: Value) => Parameters<typeof designChanges.setBackground>[1]) => ({
    value,
    write: (next: Value) => void design.change('setBackground', make(next)),
    preview: (next: Value) => design.preview('setBackground', make(next)),
  });
  return [
    fillControls(
      'Colour',
      fields<DesignFill>(bg, (bg) => ({ bg })),
      { palette },
    ),
    wideButton('Background picture', () => design.pictures.pickBackground(), 'photo'),
    bgImg
      ? [
          slider(
            'Opacity',
            fields(bgImg.op, (op) => ({ bgImg: { ...bgImg, op } })),
          ),
          wideButton('Remove the picture', () => design.change('setBackground', { bgImg: undefined }), 'photo-off'),
        ]
      : nothing,
  ];
}

/**
 * A page without a look is shown with an empty style and no cast.
 */
function look(design: Design, { look: { style = '', cast = [] } = {} }: DesignPage): unknown[] {
  // Others may have changed it since it was drawn.
  const write = (change: (present: Look) => Look) => void design.change('setLook', { look: change(design.page?.look ?? {}) });
  // Goes through `write`, so the list that `change` gets is the present one and the style beside
  // it stays.
  const writeCast = (change: (present: Cast) => Cast) => write((present) => ({ ...present, cast: change(present.cast ?? []) }));
  // If the member was removed in the meantime, no id matches and the list stays as it is.
  const describe = (id: string, description: string) =>
    writeCast((present) => present.map((each) => (each.id === id ? { ...each, description } : each)));
  // The heading comes from the id and not from the description, so it stays the same while the
  // description is rewritten.
  const member = ({ id, description }: Cast[number]) => {
    const name = nameOf(id);
    return [
      textArea(name, { value: description, write: (text) => describe(id, text) }, { rows: 2, maxLength: 400, ...wide }),
      wideButton(`Remove ${name}`, () => writeCast((present) => present.filter((each) => each.id !== id))),
    ];
  };
  // Keyed by id, the text areas stay with their members when one before them is removed. A new
  // member's id is chosen against the present cast, and its name is its first description.
  return [
    textArea(
      'Style',
      { value: style, write: (text) => write((present) => ({ ...present, style: text })) },
      { placeholder: 'Soft watercolours', maxLength: 400, ...wide },
    ),
    repeat(cast, ({ id }) => id, member),
    cast.length < mostMembers
      ? newMember((name) => writeCast((present) => [...present, { id: freeId(name, present), description: name }]))
      : nothing,
  ];
}

/** A name that has no letters for an id is in the description alone. */
function freeId(name: string, cast: Cast): string {
  // Names that give no id share one fallback and are then told apart by number.
  const id = castId(name) || 'figure';
  const isTaken = (wanted: string) => cast.some((each) => each.id === wanted);
  let free = id;
  // With "anna" taken, "anna-2" is tried, then "anna-3". The id is cut to 36 characters first,
  // which leaves room for the number.
  for (let count = 2; isTaken(free); count++) free = `${id.slice(0, 36)}-${count}`;
  return free;
}

/**
 * "old-sailor" becomes "Old sailor". Capitals inside the name and other signs that the id has lost
 * do not come back.
 */
const nameOf = (id: string) => id.replaceAll('-', ' ').replace(/^./, (letter) => letter.toUpperCase());

/** Somebody, or something, that looks the same in all pictures. */
const newMember = (add: (name: string) => void) =>
  textField(
    'Who comes back in them',
    { value: '', write: (name) => void (name.trim() && add(name.trim())) },
    {
      placeholder: 'Name',
      maxLength: 40,
      ...wide,
    },
  );
