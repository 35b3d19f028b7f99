/*
 * Builds one menu entry for each kind of content, with the offered models as its submenu. Picking
 * a model only calls `choose`; the checked mark follows `selected`, which the caller keeps.
 */
import type { IconName } from '#common/icons.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { OfferedModels } from '#contract/ai/requests.ts';

export type MediaModelKind = keyof OfferedModels;

const media: Readonly<Record<MediaModelKind, { label: string; icon: IconName }>> = {
  modeltype: { label: 'Text', icon: 'letter-t' },
  imagemodeltype: { label: 'Images', icon: 'photo' },
  audiomodeltype: { label: 'Audio', icon: 'music' },
  videomodeltype: { label: 'Video', icon: 'video' },
  threeDmodeltype: { label: '3D models', icon: 'cube' },
};

/** A menu of the models for each kind of content, or only for some. An empty choice leaves it to the service. */
export function modelItems(
  offered: OfferedModels,
  selected: Partial<Record<MediaModelKind, string>>,
  choose: (key: MediaModelKind, model: string) => unknown,
  only = Object.keys(media) as readonly MediaModelKind[],
): MenuItem[] {
  return only.map((key) => {
    const { [key]: chosen = '' } = selected;
    const entry = (model: string) => ({ label: nameOf(model), checked: model === chosen, run: () => void choose(key, model) });
    // With no model on offer the kind stays listed but has no submenu, so not even "Automatic" can
    // be picked.
    if (offered[key].length === 0) return { ...media[key], shortcut: 'No model', disabled: true };
    // The empty model goes first; `nameOf` shows it as "Automatic", and it is checked while
    // nothing is chosen.
    return { ...media[key], shortcut: nameOf(chosen), items: ['', ...offered[key]].map(entry) };
  });
}

const nameOf = (model: string) => model.replace(' PRO', '') || 'Automatic';
