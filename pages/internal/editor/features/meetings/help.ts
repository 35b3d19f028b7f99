/*
 * Decides whether a meeting may start, showing an explanation first unless a cookie says that the
 * user has seen enough of it. The text depends on the kind of editor and on whether the user wants
 * to present. The caller gets true at once when the cookie is set, and otherwise once the dialog
 * is closed with its Start button.
 */
import { html } from 'lit';
import { deleteCookie, getCookie, setCookie } from '#common/utils/cookies.ts';
import { checkBox } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { helpVideo } from '#common/widgets/help-video.ts';

const presenting = 'Make Live Remote Presentations';

/** Video, title and description. */
const helps = {
  wireframe: {
    meeting: [
      'lattico/inapphelp/live-meeting.webm',
      'Conduct remote UX sessions',
      'Brainstorm wireframes with project members through audio / video meetings',
    ],
    livepresent: [
      'lattico/inapphelp/live-present-lattico.webm',
      presenting,
      'Host live-sharing and presentation of your wireframe to other project members with audio',
    ],
  },
  board: {
    meeting: [
      'mindcove/inapphelp/MC-live-meeting.webm',
      'Conduct remote brainstorming sessions',
      'Collaborate on whiteboard with project members through audio / video meetings in real time.',
    ],
    livepresent: [
      'mindcove/inapphelp/live-presentation.webm',
      presenting,
      'Host live-sharing and presentation of your whiteboard to other project members with audio',
    ],
  },
} as const;

/** Explains a meeting before it begins, unless the user knows; true when it is to start. The video shows where the service has one. */
export async function showMeetingHelp(present: boolean): Promise<boolean> {
  // Two cookies, so dismissing the help for meetings leaves the one for presentations in place.
  const cookie = present ? 'inapphelp_livepresent' : 'inapphelp_livemeeting';
  if (getCookie(cookie) === 'yes') return true;
  // On a board with `present` false this picks `helps.board.meeting`.
  const [video, title, description] = helps[qz_main.IDEAMODE ? 'board' : 'wireframe'][present ? 'livepresent' : 'meeting'];
  // Ticking the box keeps the answer for 365 days; clearing it deletes the cookie, and the help
  // appears next time.
  const write = (isKnown: boolean) => (isKnown ? setCookie(cookie, 'yes', { days: 365 }) : deleteCookie(cookie));
  const answer = await openDialog<boolean>({
    title,
    width: 460,
    body: () =>
      html`${helpVideo(video)}
        <p>${description}</p>`,
    footer: (dialog) =>
      html`<span class="qz-grow">${checkBox("Don't show this again", { value: getCookie(cookie) === 'yes', write })}</span>
        <button id="qzHelpVideoStart" class="qz-btn is-main is-large" autofocus @click=${() => dialog.close(true)}>Start</button>`,
  });
  // Anything but the Start button's true, such as a dialog closed without an answer, counts as no.
  return answer === true;
}
