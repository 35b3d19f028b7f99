import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import type { Assignee, ProjectMember } from '#contract/powerups/planning.ts';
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
  const known: Assignee[] = members.map(({ name, email }) => ({ id: email, name: name || email, email }));
  let query = '';
  const search = (text: string) => {
    query = text;
    draw();
  };
  const row = (person: Assignee, assigned: readonly Assignee[]) => {
    const others = assigned.filter((each) => each !== person && (!keyOf(each) || keyOf(each) !== keyOf(person)));
    const isOn = others.length < assigned.length;
    return html`<button class="qz-row" role="checkbox" aria-checked=${isOn} aria-label=${person.name || keyOf(person)}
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
    const found = [...known, ...strangers].filter((each) => each.name?.toLowerCase().includes(wanted) || keyOf(each).includes(wanted));
    const rows = found.length > 0 ? found.map((each) => row(each, assigned)) : html`<p class="qz-quiet">No members found</p>`;
    const field = known.length > 0 ? searchField('Search members...', { value: query, write: search }) : nothing;
    render(html`${field}<div class="qz-scroll">${rows}</div>`, element);
  };
  draw();
  if (openPopover(anchor, element)) element.querySelector('input')?.focus({ preventScroll: true });
  return draw;
}
