/*
 * Puts together the line of due date, priority, comment count and assignees from the parts in
 * item-parts.ts. A part without a value yields Lit's `nothing`, so the footer itself is drawn even
 * when it is empty.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { PlannedItem } from '#contract/powerups/planning.ts';
import { projectMembers } from '../base/project.ts';
import { assigneeAvatar, dueTag, priorityTag } from './item-parts.ts';

/** What stands below an item on its card. */
export function itemFooter({ dueDate, priority, comments = [], assignees = [] }: PlannedItem): unknown {
  const talk = html`<span class="item-talk" role="img" aria-label="Comments: ${comments.length}">${icon('message-circle')}${comments.length}</span>`;
  // The project's members are looked up only when there are avatars to draw.
  const members = assignees.length > 0 ? projectMembers() : [];
  const people = html`<span class="qz-avatars">${assignees.map((each) => assigneeAvatar(each, members))}</span>`;
  return html`<footer class="item-footer">${dueTag(dueDate)}${priorityTag(priority)}${comments.length > 0 ? talk : nothing}${assignees.length > 0 ? people : nothing}</footer>`;
}
