import { commandItem } from '#common/widgets/command.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { Feature, FeaturePlace, Menu } from '../features/Feature.ts';
import type { DockAgent } from '../window/dock.ts';
import type { EditorController } from './EditorController.ts';
import type { WritableEditor } from './WritableEditor.ts';

/** Collects what the features of this editor add to the canvas and the window, in the order of its list. */
export const featureOperations = {
  /** The controller of a feature, loaded if need be; nothing when this editor lacks the feature. */
  async use<Name extends keyof QZ_Main>(name: Name): Promise<QZ_Main[Name]> {
    if (!qz_main[name]) await this.features.find(({ controller }) => controller?.name === name)?.controller?.load();
    return qz_main[name];
  },

  /** Whether this window has the feature of that controller: in a file of this machine some are missing. */
  hasFeature(name: keyof QZ_Main): boolean {
    return this.features.some(({ controller, notInFiles }) => controller?.name === name && !(qz_main.FILEMODE && notInFiles));
  },

  /** The features that the user can reach in the present mode. */
  get activeFeatures(): readonly Feature[] {
    const { SUGGESTMODE, OFFLINE, FILEMODE } = qz_main;
    return this.features.filter(
      (feature) => !(SUGGESTMODE && feature.notInSuggestMode) && !(OFFLINE && feature.notOffline) && !(FILEMODE && feature.notInFiles),
    );
  },

  partsAt(place: FeaturePlace): unknown[] {
    const active = place === 'modeBar' ? this.features : this.activeFeatures;
    return this.features.map((feature) => (active.includes(feature) ? feature.parts?.[place]?.(this) : undefined));
  },

  featureItems(menu: Menu): MenuItem[] {
    return this.activeFeatures.flatMap(({ commands = [], menus }) => [
      ...commands.filter((command) => command.menu === menu).map((command) => commandItem(command, this)),
      ...(menus?.[menu]?.(this) ?? []),
    ]);
  },

  /** Gives the dock to a feature, or with null to none; the one that had it is told. */
  enterAgentMode(agent: DockAgent | null): void {
    const before = this.dockAgent;
    // The chat with one agent is all that the window is for: it ends with it, and no other takes its place.
    if (qz_main.ZUVIVEVODUR && before) {
      if (!agent) before.leave?.();
      return;
    }
    this.dockAgent = agent;
    if (before !== agent) before?.exitChatMode();
    if (agent && !before) this.foldFloatingSide();
    this.redraw();
  },

  /** In pixels; without a width it has the usual one. */
  resizeDock(width: number | undefined): void {
    this.dockWidth = width;
    this.dockAgent?.resized?.();
  },

  /** The window is for less than the whole project: each feature keeps what `limit` leaves of it. */
  limitFeatures(limit: (feature: Feature) => Feature): void {
    this.features = this.features.map(limit);
  },
} satisfies ThisType<WritableEditor>;

/** Starts all features. One that fails leaves the editor and the others standing. */
export function startFeatures(editor: EditorController): void {
  runAll(editor, 'start');
  followAddress(editor);
}

/** The features show what the address names. */
export const followAddress = (editor: EditorController): void => runAll(editor, 'addressed');

function runAll(editor: EditorController, name: 'start' | 'addressed'): void {
  for (const feature of editor.features) {
    try {
      feature[name]?.(editor);
    } catch (error) {
      reportError(error);
    }
  }
}
