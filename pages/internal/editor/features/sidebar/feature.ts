import './news/whats-new.css';
import './view/sidebar.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { holdKeysFor } from '#common/utils/keys.ts';
import { afterPaint } from '#common/utils/next-frame.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_WorkspaceSidebar } from '../../window/QZ_WorkspaceSidebar.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';
import { followPresses, insteadOfThis, newsBefore, paintHandoff, pressedBefore, pressOf, rowBeneath } from './handoff.ts';
import { isHiddenByUser } from './hidden.ts';
import type { LiveNotice } from './LiveMeetings.ts';
import type { RowPlace, RowPress } from './SidebarState.ts';

const bar = new Lazy('derezBarController', async () => (await import('./bar/DerezBarController.ts')).DerezBarController);
const controller = new Lazy(
  'sidebarController',
  async () => (await import('./QZ_WorkspaceSidebarController.ts')).QZ_WorkspaceSidebarController,
);

const takeLive = controller.run((sidebar, data: LiveNotice) => sidebar.live.onLiveMeeting(data));
/** Told as soon as the window joins its room, when the project may still have to be painted. */
const onLiveMeeting = async (data: LiveNotice) => {
  await afterPaint();
  if (QZ_WorkspaceSidebar.isActive()) takeLive(data);
};

const openInstead = controller.run((sidebar, row: RowPlace, press?: RowPress) => sidebar.openInstead(row, press));

/** All projects in one window: the docked sidebar of the new layout. */
export const sidebar: Feature = {
  controller,
  prepare({ lifetime }) {
    if (!QZ_WorkspaceSidebar.isEnabled()) return;
    qz_main.workspaceSidebar = QZ_WorkspaceSidebar;
    document.body.classList.toggle('qzWSOpen', !isHiddenByUser());
    const press = (event: PointerEvent) => {
      const row = rowBeneath(event);
      // What is typed after a second press is for the name.
      if (row) void holdKeysFor(Promise.resolve(openInstead(row, pressOf(event))));
    };
    const isPainted = paintHandoff();
    followPresses(press, lifetime);
    if (!isPainted) return controller.load().then((sidebar) => sidebar?.filled);
    const instead = insteadOfThis();
    if (instead) openInstead(instead);
    // The next key is for the row that was opened by one, or for its name.
    const pressed = pressedBefore();
    if (pressed?.isByKey || pressed?.isTwice) void holdKeysFor(afterPaint().then(() => controller.load()));
    // The copy takes no clicks, so it does not wait long for a slow project.
    setTimeout(() => lifetime.aborted || controller.load(), 1500);
    return true;
  },
  start() {
    // The project is painted first.
    const follow = controller.run((sidebar) => sidebar.onBoardLoaded());
    if (QZ_WorkspaceSidebar.isActive()) requestAnimationFrame(() => requestIdleCallback(() => follow(), { timeout: 100 }));
  },
  parts: {
    overCanvas({ loadingProblem }) {
      if (loadingProblem && QZ_WorkspaceSidebar.isActive()) void controller.load();
      return qz_main.sidebarController?.overCanvas() ?? newsBefore();
    },
  },
  commands: [
    {
      label: 'Show or hide the projects',
      keys: ['Ctrl+\\'],
      works: 'always',
      isOffered: () => QZ_WorkspaceSidebar.isActive(),
      run: QZ_WorkspaceSidebar.toggle,
    },
  ],
  receivers: { livemeeting: onLiveMeeting, livemeetings: onLiveMeeting },
};

/** The window's door to other projects, in both layouts, and the tag of a private board. */
export const workspaceBar: Feature = {
  controller: bar,
  notOffline: true,
  parts: { barLeft: (editor) => [privateTag(), projectsButton(editor)] },
  async start(editor) {
    const spaceId = spaceOf(editor);
    if (!spaceId) return;
    qz_main.PRIVATEONLY =
      (await QZ_DerezManager.isPrivateSpace(QZ_UserSession.getUser(), spaceId).catch(() => qz_main.PRIVATEONLY)) === true;
    editor.redraw();
  },
};

function spaceOf({ projectObj }: EditorController): string {
  const { spaceId = '' } = projectObj ?? {};
  return qz_main.rtc && spaceId !== 'default' ? spaceId : '';
}

function privateTag(): unknown {
  if (!qz_main.PRIVATEONLY) return nothing;
  const open = ({ currentTarget }: Event) => bar.run((bar) => bar.openPrivateMove(currentTarget as HTMLElement))();
  return html`<button id="qzPrivateBoardTag" class="qz-btn is-plain" title="Only you can open it. Share it with others" aria-haspopup="dialog" @click=${open}>
    ${icon('lock')}Private
  </button>`;
}

/** The button that lists the other projects of the workspace, if there is no sidebar. */
function projectsButton(editor: EditorController): unknown {
  if (QZ_WorkspaceSidebar.isActive() || !spaceOf(editor)) return nothing;
  const open = ({ currentTarget }: Event) => bar.run((bar) => bar.openSideBarHandler(currentTarget as HTMLElement))();
  return html`<button class="qz-tool" aria-label="Projects of this space" aria-haspopup="dialog" @click=${open}>${icon('folder')}</button>`;
}
