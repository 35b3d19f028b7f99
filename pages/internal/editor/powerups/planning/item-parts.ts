/*
 * Holds the templates that make up a planned item: tags, labels, avatars and covers. Assignees are
 * tied to project members by a lower-case key, which the avatar uses to find a picture and a
 * colour. For covers, `drawCover` chooses between a still picture with or without a play button
 * and the running video or sound; whether it plays is state of the caller, not kept here.
 */
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import './item-parts.css';
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { colorOr } from '#common/utils/colours.ts';
import { nameWords, peerColor } from '#common/widgets/avatar.ts';
import type { Assignee, Covered, Folders, ItemLabel, ProjectMember } from '#contract/powerups/planning.ts';
import { coverPictures, getCoverMediaUrl } from './covers.ts';
import { formatDay } from './days.ts';

export function dueTag(dueDate: string | null | undefined, prefix = ''): unknown {
  // A missing or unreadable date becomes an empty text, which leaves out the whole tag; 2026-03-05
  // reads "Mar 5, 26".
  const text = formatDay(dueDate, 'MMM d, yy');
  return text ? html`<span class="qz-tag">${icon('clock')}${prefix}${text}</span>` : nothing;
}

export function priorityTag(priority: string | null | undefined): unknown {
  if (!priority) return nothing;
  // The attribute is in lower case so that styles match however the priority was stored, while the
  // text changes only its first letter: "HIGH" gives `high` and "HIGH", "low" gives `low` and
  // "Low".
  return html`<span class="qz-tag item-priority" data-priority=${priority.toLowerCase()}>${icon('flag')}${priority.replace(/^./, (first) => first.toUpperCase())}</span>`;
}

export const labelMark = ({ color, text }: ItemLabel): TemplateResult =>
  html`<span class="item-label" style="--color: ${colorOr(color, '#0079bf')}">${text}</span>`;

/**
 * The id wins over the email, and an assignee with neither has an empty key. Callers compare keys
 * directly, so both sides must come through here or be in lower case.
 */
export const keyOf = ({ id, email }: Assignee): string => (id || email || '').toLowerCase();

/**
 * Expects `key` in lower case already, as `keyOf` gives it; only the member's side is lowered
 * here.
 */
export const findMemberByEmail = (members: readonly ProjectMember[], key: string): ProjectMember | undefined =>
  members.find(({ email }) => email.toLowerCase() === key);

/** The picture of the member, over the initials. */
export function assigneeAvatar(assignee: Assignee, members: readonly ProjectMember[]): TemplateResult {
  const name = assignee.name?.trim() ?? '';
  const initials = nameWords(name)
    .slice(0, 2)
    .map(([first = '']) => first.toUpperCase());
  const picture = findMemberByEmail(members, keyOf(assignee))?.profileImage;
  // The colour follows the key rather than the name, so it stays when somebody is renamed; the
  // name serves only where there is no key.
  return html`<span class="qz-avatar ${picture ? 'has-picture' : ''}" role="img" aria-label=${name || keyOf(assignee)} title=${name} style="--peer: ${peerColor(keyOf(assignee) || name)}"
    >${initials.length > 0 ? initials : '?'}${pictureIfAny(picture, { isEager: true })}</span
  >`;
}

/** The thumbnail of a cover. One that cannot be had leaves its place empty. */
export function coverPicture(folders: Folders, item: Covered): unknown {
  const addresses = coverPictures(folders, item);
  const tryNext = ({ currentTarget }: Event) => {
    const picture = currentTarget as HTMLImageElement;
    // The attribute is read because the `src` property would give a resolved address that may not
    // be in the list. With two addresses, an error of the first sets the second, and an error of
    // that one finds nothing at index 2 and hides the picture.
    const next = addresses[addresses.indexOf(picture.getAttribute('src') ?? '') + 1];
    Object.assign(picture, next ? { src: next } : { hidden: true });
  };
  const [first] = addresses;
  // `tryNext` changes the element behind Lit's back, so another first address needs a fresh
  // element; otherwise a picture once hidden would stay hidden.
  return first ? keyed(first, html`<img src=${first} alt="" draggable="false" @error=${tryNext} />`) : nothing;
}

/** A cover that is a video. It plays at once and without controls; a click pauses it and lets it go on. */
export function coverVideo(folders: Folders, fileID: string): unknown {
  const url = getCoverMediaUrl(folders, fileID);
  const toggle = (event: Event) => {
    // The click is meant for the video and must not reach the elements around it.
    event.stopPropagation();
    const video = event.currentTarget as HTMLVideoElement;
    // The promise of `play` rejects when the browser refuses or a pause comes in between; the
    // video then just stays paused.
    if (video.paused) video.play().catch(() => {});
    else video.pause();
  };
  const sources = ['video/mp4', 'video/webm'].map((type) => html`<source src=${url} type=${type} />`);
  // A video does not load again when its `source` children change, so a new address gets a new
  // element.
  return keyed(url, html`<video autoplay playsinline @click=${toggle}>${sources}</video>`);
}

/** Plays at once. What the user does to its controls is no press on the card. */
function coverSound(folders: Folders, fileID: string): unknown {
  const keep = (event: Event) => event.stopPropagation();
  const url = getCoverMediaUrl(folders, fileID);
  return keyed(url, html`<audio src=${url} controls autoplay @click=${keep} @pointerdown=${keep}></audio>`);
}

/** A cover in its box: a picture, or a video or sound behind its play mark. */
export function drawCover(folders: Folders, item: Covered, { isPlaying = false, play = () => {} } = {}): unknown {
  if (!item.coverType || !item.coverFileID) return nothing;
  const isVideo = item.coverType === 'video';
  const isSound = item.coverType === 'audio';
  if (isVideo && isPlaying) return html`<div class="item-cover">${coverVideo(folders, item.coverFileID)}</div>`;
  if (isSound && isPlaying) return html`<div class="item-cover">${coverSound(folders, item.coverFileID)}</div>`;
  const start = (event: Event) => {
    event.stopPropagation();
    play();
  };
  const mark = html`<button class="item-play" aria-label=${isSound ? 'Play sound' : 'Play video'} @click=${start}>${icon(isSound ? 'music' : 'player-play-filled')}</button>`;
  // Videos and sounds that are not playing show their thumbnail too, with the button over it;
  // other types get the thumbnail alone.
  return html`<div class="item-cover">${coverPicture(folders, item)}${isVideo || isSound ? mark : nothing}</div>`;
}
