/*
 * Lets the user tick project members on and off as assignees, in a popover with a search field.
 * The choice itself lives with the caller: each drawing reads it through `assignees`, and a click
 * passes a whole new list to `write`. Only the query and the aimed row are kept here, and since a
 * click does not draw, the caller has to call the returned function after a change.
 */
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { clamp } from '#contract/clamp.ts';
import type { Assignee, ProjectMember } from '#contract/powerups/planning.ts';
import { matchesSearch } from '#contract/search.ts';
import { assigneeAvatar, keyOf } from './item-parts.ts';

export interface Assigning {
  readonly members: readonly ProjectMember[];
  /** The assignees as they are now; nothing once their item is gone. */
  readonly assignees: () => readonly Assignee[] | undefined;
  readonly write: (assignees: Assignee[]) => void;
}

/** Opens a list of members, which stays open for several choices. The function that is returned draws it again. */
export function openMemberPicker(anchor: HTMLElement, { members, assignees, write }: Assigning): () => void {
  const element = popoverElement('Members', 'item-members');
  // The email serves as id, so that `keyOf` gives the same key for a member as for an assignee
  // stored with that email.
  const known: Assignee[] = members.map(({ name, email }) => ({ id: email, name: name || email, email }));
  let query = '';
  /** The row that Enter takes: the arrows move it, and a name that one types begins at the first. */
  let aimed = -1;
  const search = (text: string) => {
    query = text;
    aimed = text.trim() ? 0 : -1;
    draw();
  };
  const press = (event: KeyboardEvent) => {
    // Keys pressed on a focused row are left to the button, which handles Enter by itself.
    if (!(event.target instanceof HTMLInputElement)) return;
    const rows = element.querySelectorAll<HTMLElement>('[role="checkbox"]');
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Other keys leave here before `preventDefault`, so typing in the field goes on as usual.
    if (rows.length === 0 || !(step || event.key === 'Enter')) return;
    event.preventDefault();
    if (step) {
      // From no aimed row, -1, either arrow leads to row 0; at both ends the aim stops instead of
      // going round.
      aimed = clamp(aimed + step, 0, rows.length - 1);
      rows[aimed]?.scrollIntoView({ block: 'nearest' });
    } else if (aimed >= 0) {
      rows[aimed]?.click();
      // Clears the query for the next name and sets the aim back to none.
      search('');
    }
    draw();
  };
  const row = (person: Assignee, index: number, assigned: readonly Assignee[]) => {
    // Takes out every entry with the person's key, duplicates included. Entries without a key
    // would all look alike, so they count as the same only when they are the same object.
    const others = assigned.filter((each) => each !== person && (!keyOf(each) || keyOf(each) !== keyOf(person)));
    const isOn = others.length < assigned.length;
    return html`<button id="memberRow${index}" class="qz-row ${index === aimed ? 'is-hovered' : ''}" role="checkbox" aria-checked=${isOn} aria-label=${person.name || keyOf(person)}
      @click=${() => write(isOn ? others : [...assigned, person])}>
      ${assigneeAvatar(person, members)}<span class="qz-grow qz-clip">${person.name || keyOf(person)}</span>${isOn ? icon('check') : nothing}
    </button>`;
  };
  const draw = () => {
    const assigned = assignees();
    if (!assigned) return closePopover(anchor);
    // Assigned people who are no members are listed too, so that they can be taken off.
    const strangers = assigned.filter((each) => !known.some((member) => keyOf(member) === keyOf(each)));
    const wanted = query.trim().toLowerCase();
    // An empty query is contained in every key, so it lists everybody. The keys are in lower case,
    // which is why the query is lowered first.
    const found = [...known, ...strangers].filter((each) => matchesSearch(each.name, wanted) || keyOf(each).includes(wanted));
    const rows = found.length > 0 ? found.map((each, index) => row(each, index, assigned)) : html`<p class="qz-quiet">No members found</p>`;
    const field = known.length > 0 ? searchField('Search members...', { value: query, write: search }) : nothing;
    render(html`${field}<div class="qz-scroll">${rows}</div>`, element);
    // Set after rendering, when the input and the row with that id exist. Focus stays in the field
    // while this tells screen readers which row is aimed at.
    element.querySelector('input')?.setAttribute('aria-activedescendant', aimed < 0 ? '' : `memberRow${aimed}`);
  };
  element.addEventListener('keydown', press);
  // Drawn before opening, because the search field must exist to be focused.
  draw();
  if (openPopover(anchor, element)) element.querySelector('input')?.focus({ preventScroll: true });
  return draw;
}
