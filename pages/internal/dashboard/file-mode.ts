/*
 * Runs the start screen of a build that works on local files. The module picks one mode from
 * QZ_MODE, publishes its handler on qz_main, draws the screen and then looks for a file to open.
 * From there on the buttons lead to other windows: a new project asks for a style in wireframe
 * mode and takes the mode's own category in the others.
 */
import { html, nothing, render } from 'lit';
import type { IconName } from '#common/icons.ts';
import { logo } from '#common/logo.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { supportAccount } from '#common/records/people.ts';
import { shared, shell } from '#common/shell.ts';
import { startWindow } from '#common/start-window.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { dashboard_template, menuButtons } from '#subjects/application-menu.ts';
import { openChosenFiles, openLaunchFile, openNewProjectWindow } from '#subjects/files/file-windows.ts';
import type { ProjectFileKind } from '#subjects/files/kinds.ts';
import { chooseStyle } from './choose-style.ts';

interface Mode {
  heading: string;
  icon: IconName;
  kind: ProjectFileKind;
  /** The palette of a new project. */
  category: string;
  /**
   * Adds the help and news links to the bar; the one for contacting support is there in each mode.
   */
  hasLinks?: boolean;
}

const wireframes: Mode = { heading: 'Draw UI Wireframes', icon: 'layout', kind: 'wire', category: 'qzofflineallcomps' };
/**
 * Keyed by QZ_MODE; an unset or unknown value finds no entry and gets the wireframes mode.
 */
const modes: Partial<Record<string, Mode>> = {
  flow: { heading: 'Draw diagrams and flowcharts', icon: 'sitemap', kind: 'flow', category: 'qzofflineallflow', hasLinks: true },
  designer: { heading: 'Draw non-vector graphics', icon: 'palette', kind: 'dsgn', category: 'qzofflinealldesigner', hasLinks: true },
  mindcove: { heading: 'Draw boards', icon: 'note', kind: 'board', category: '' },
};

/** The dashboard of a store build, which has no account: it starts and opens files of this machine, each in a window of its own. */
const mode = modes[QZ_MODE ?? ''] ?? wireframes;

startWindow();
globalThis.qz_main = { checkAppOpenedFromWire };
// Set before the render, since startScreen writes the title into the bar.
if (QZ_MODE === 'mindcove') document.title = 'Quazel Mindcove';
render(startScreen(), document.body);
void openLaunchFile();

/** Opens the file that the system has handed over; with none, and nothing open, a new project. */
async function checkAppOpenedFromWire(): Promise<void> {
  // This window counts as one, so a length of 1 means that no other is open; a path already
  // waiting is left to openLaunchFile.
  const isIdle = (await shell.listWindows()).length === 1 && !shared.wireFilePath.path;
  await (isIdle ? openNewProjectWindow(mode.kind, mode.category) : openLaunchFile());
}

async function newProject(): Promise<void> {
  // The comparison is by identity: it holds for the shared wireframes object, and a copy with the
  // same fields would not match.
  const category = mode === wireframes ? await chooseStyle() : mode.category;
  // Leaving the dialog without a style gives undefined, and then no window opens.
  if (category !== undefined) await openNewProjectWindow(mode.kind, category);
}

function startScreen() {
  const link = (label: string, address: string) =>
    html`<button class="qz-btn is-plain" @click=${() => shell.openInSystemBrowser(address)}>${label}</button>`;
  const links = [link('Help & Support', QZ_Global.helpURL()), link("What's New", `${QZ_Global.websiteURL()}updates`)];
  const actions = html`<button class="qz-btn is-main is-large" autofocus @click=${newProject}>New Project</button>
    <button class="qz-btn is-large" @click=${openChosenFiles}>Open Project</button>`;
  return html`<div class="qz-window">
    <header class="qz-bar">
      <span class="qz-tool">${logo}</span><strong class="qz-name">${document.title}</strong><span class="qz-grow"></span>
      ${mode.hasLinks ? links : nothing}${link('Contact support', `mailto:${supportAccount}`)}${menuButtons(dashboard_template())}
    </header>
    <main class="qz-well" style="display: flex">
      ${emptyState(mode.heading, { icon: mode.icon, text: 'Your projects are files on this computer.', actions })}
    </main>
  </div>`;
}
