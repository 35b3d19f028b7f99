import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { homeButton, homeItem } from '#editor/window/home-button.ts';
import { publicTitle } from '#editor/window/public-title.ts';
import { type Home, QZ_WorkspaceSidebar } from '#editor/window/QZ_WorkspaceSidebar.ts';
import type { BoardController } from '../canvas/BoardController.ts';

const homeIcons: Record<Home['kind'], IconName> = { private: 'lock', default: 'home', space: 'folder' };

/** The titles by the id of the workspace; empty while one is asked for, and if the user cannot see it. */
const spaceTitles = new Map<string, string>();

/** The way back to the dashboard, the board with its menu, and its workspace. A viewer has no menu. */
export function boardTitle(editor: BoardController): unknown {
  if (qz_main.PUBLIC) return publicTitle(editor);
  const back = homeButton();
  if (!editor.projectObj) return back;
  const { title } = editor.projectObj;
  const name = html`<span class="qz-clip">${title}</span>`;
  const home = homeOf(editor);
  const menu = ({ currentTarget }: Event) => {
    editor.stopEditingText();
    // What is selected stays: the AI tools, which open from here, write into it.
    editor.closeAllSettings();
    const place = home ? html`<p class="qz-quiet">${icon(homeIcons[home.kind])}${home.title}</p>` : nothing;
    openMenu(
      currentTarget as HTMLElement,
      [...editor.featureItems('project'), 'line', ...(qz_main.protectionItems?.() ?? []), 'line', homeItem()],
      { head: html`<div class="qz-menu-head board-head"><strong>${title}</strong>${place}</div>` },
    );
  };
  return [
    back,
    editor.EDITOR && !qz_main.READMODE
      ? html`<button class="qz-btn is-plain board-title" aria-haspopup="menu" @click=${menu}>${name}${icon('chevron-down')}</button>`
      : html`<strong class="board-title">${name}</strong>`,
    home && home.kind !== 'private' ? html`<span class="qz-quiet qz-clip board-home">${home.title}</span>` : nothing,
  ];
}

/** The service is asked once for each workspace. */
function homeOf(editor: BoardController): Home | undefined {
  const { spaceId } = editor.projectObj ?? {};
  if (qz_main.FILEMODE) return undefined;
  if (qz_main.sidebarController) return QZ_WorkspaceSidebar.currentHome() ?? undefined;
  if (qz_main.PRIVATEONLY) return { kind: 'private', title: 'Private boards' };
  if (!spaceId || spaceId === 'null' || spaceId === 'default') return { kind: 'default', title: 'Default space' };
  const listed = QZ_WorkspaceSidebar.titleOf(spaceId);
  if (listed) return { kind: 'space', title: listed };
  if (!spaceTitles.has(spaceId)) void fetchSpaceTitle(spaceId).then(() => editor.redraw());
  const title = spaceTitles.get(spaceId);
  return title ? { kind: 'space', title } : undefined;
}

async function fetchSpaceTitle(id: string): Promise<void> {
  spaceTitles.set(id, '');
  const answer = QZ_DerezManager.getAtelionData(QZ_UserSession.getUser(), id, qz_main.PUBLIC ?? false);
  spaceTitles.set(id, (await answer.catch(() => null))?.title ?? '');
}

declare global {
  interface QZ_Main {
    /** The board is open for reading only. */
    READMODE?: boolean;
  }
}
