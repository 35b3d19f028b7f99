/*
 * Shows a dialog for a prompt box in which each change goes straight to the box through its set
 * method, without a draft or a save step. The fields read the box anew at each drawing, and a
 * follower in the render queue redraws the dialog when the box changes, whoever changed it. The
 * output types are awaited before the dialog opens, while the model lists may appear later.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { dropDown, type Property, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { anything, type OutputType } from '#contract/skills.ts';
import { followers } from '#editor/model/render-queue.ts';
import type { SkillHost } from '#subjects/skills/SkillHost.ts';
import { loadOutputTypes, outputTypeOptions } from '#subjects/skills/skill.ts';
import { uploadSkillIcon } from '#subjects/skills/skill-icon.ts';
import { outputIcon } from '../../base/converting.ts';
import { getModelLabel, type ModelProperty, modelNames, offeredIn } from './models.ts';
import type { QZ_AIPromptBox_ID } from './QZ_AIPromptBox_ID.ts';
import { longestSystemPrompt } from './system-prompt.ts';
import { titleIconField } from './title-icon.ts';

/** Shows the settings of a box. Each acts at once, and is an undo step of its own. */
export async function configurePromptBox(box: QZ_AIPromptBox_ID): Promise<void> {
  const manager = await box.editor?.use('aiManagerController');
  // Without an editor or this controller there is no host for icons and no download, so no dialog
  // opens.
  if (!manager) return;
  // What follows is a dialog of its own.
  const download = (dialog: Dialog<void>) => {
    dialog.close();
    void manager.downloadRecipeAsAgentSkill(box.asSkill);
  };
  const types = await loadOutputTypes();
  const offered = offeredIn();
  await openDialog({
    title: 'Prompt box',
    about: box.cid,
    width: 560,
    body: (dialog) => {
      // Body is where the dialog is at hand, but it runs at every redraw; follow therefore has to
      // bear repeated calls.
      follow(box, dialog);
      return html`<div class="skills-form">${[settings(box, types, manager.host), models(box, offered(dialog))]}</div>`;
    },
    footer: (dialog) => html`
      <button class="qz-btn is-large" @click=${() => download(dialog)}>${icon('download')}Download as agent skill</button>
      <span class="qz-grow"></span>
      <button class="qz-btn is-large is-main" @click=${() => dialog.close()}>Done</button>`,
  });
}

/** Others may change the box meanwhile, or delete it. */
function follow(box: QZ_AIPromptBox_ID, dialog: Dialog<void>): void {
  // Without this check each redraw would add one more follower, and each of them would ask for
  // redraws of its own.
  if (shown.has(dialog)) return;
  shown.add(dialog);
  // A box that was deleted is no longer on the page, and its dialog closes instead of showing
  // settings that set would ignore.
  const follower = { followed: [box], renderNow: () => (box.onPage ? dialog.redraw() : dialog.close()) };
  followers.add(follower);
  // Ties the follower to the dialog, so that the queue does not hold on to a closed dialog and its
  // box.
  dialog.lifetime.addEventListener('abort', () => followers.delete(follower));
}

/**
 * Weak, so that remembering a dialog does not keep it in memory.
 */
const shown = new WeakSet<Dialog<void>>();

function settings(box: QZ_AIPromptBox_ID, types: Readonly<Record<string, OutputType>>, host: SkillHost): unknown {
  // A file is uploaded first and its new address used; an address is taken as it is. An empty
  // address without a file removes the icon, whereas a failed upload is reported and leaves the
  // old icon in place.
  const takeIcon = async (address: string, file?: File) => {
    const titleIcon = file ? await uploadSkillIcon(file, host).catch(tellProblem) : address;
    if (titleIcon) box.sendIcon(titleIcon);
    else if (!file) box.removeTitleIcon();
  };
  const options = outputTypeOptions(types);
  const openTypes = ({ currentTarget }: Event) => {
    const item = ([outputType, label]: [string, string]) => ({
      label,
      icon: outputIcon(types[outputType]),
      checked: outputType === box.outputType,
      // Changes the type alone. The models stored for other kinds of output stay, and apply again
      // if the type is changed back.
      run: () => box.set({ outputType }),
    });
    openMenu(currentTarget as HTMLElement, Object.entries(options).map(item), { search: 'Search types' });
  };
  // A stored type that is not among the options is shown under the label for anything, without
  // changing what is stored.
  return html`<div class="qz-line">
      ${titleIconField(box, box.titleIcon, host, (address, file) => void takeIcon(address, file))}
      ${textField('Title', fieldOf(box, 'text'), { maxLength: 200 })}
    </div>
    ${textArea('System prompt', fieldOf(box, 'systemPrompt'), { rows: 6, maxLength: longestSystemPrompt, placeholder: 'What the AI should mind every time: parts, order, length, tone' })}
    <div class="qz-line">
      ${textField('Placeholder', fieldOf(box, 'placeholderText'), { placeholder: 'Such as “What do you launch?”', maxLength: 200 })}
      <div class="qz-label">What it makes
        <button class="qz-btn is-large prompt-box-type" aria-haspopup="menu" @click=${openTypes}>${options[box.outputType] ?? options[anything]}${icon('chevron-down')}</button>
      </div>
    </div>
    ${switchBox('Show model selector', fieldOf(box, 'showModelSelect'))}
    ${switchBox('Enable attachments', fieldOf(box, 'enableAttachments'))}`;
}

/** Only those of which there are any. */
function models(box: QZ_AIPromptBox_ID, offered: Readonly<Partial<Record<ModelProperty, readonly string[]>>>): unknown {
  const lists = (Object.keys(modelNames) as ModelProperty[])
    .filter((name) => offered[name]?.length)
    .map((name) => {
      const options = { auto: getModelLabel(''), ...Object.fromEntries((offered[name] ?? []).map((model) => [model, model])) };
      // A model that is stored but not offered now shows as auto. It is replaced only when the
      // user picks.
      const choice = {
        value: box[name] in options ? box[name] : 'auto',
        // The list needs a key for the automatic choice, but the box stores it as an empty string:
        // 'auto' is written as '', any other id as itself.
        write: (id: string) => box.set({ [name]: id === 'auto' ? '' : id }),
      };
      return html`<div class="qz-label">${modelNames[name]}${dropDown<string>(modelNames[name], choice, options)}</div>`;
    });
  return html`<div class="qz-line" ?hidden=${lists.length === 0}>${lists}</div>`;
}

/**
 * Binds a control to one property. Writing goes through set, so each change is an undo step and a
 * system prompt is cleaned on its way in.
 */
const fieldOf = <Name extends 'text' | 'systemPrompt' | 'placeholderText' | 'showModelSelect' | 'enableAttachments'>(
  box: QZ_AIPromptBox_ID,
  name: Name,
): Property<QZ_AIPromptBox_ID[Name]> => ({ value: box[name], write: (value) => box.set({ [name]: value }) });
