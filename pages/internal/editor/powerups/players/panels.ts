/*
 * Gives the players their toolbars and settings panels: two shared bases with the tools for file
 * and caption, and versions for video and sound that add how these look and play. A control reads
 * its value from the first selected component and writes through the panel's `edit`, which applies
 * a function to the selected ones. Choosing a file opens a menu that leads to an upload or to a
 * link, and the address of a link is checked against the player's own `ending`.
 */
import { html } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { choiceItems } from '#common/widgets/fields/choices.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { Generated } from '../../components/base/GeneratingToolbar.ts';
import { dropDown, type Property, slider, switchBox, toggleButton, toolButton } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import type { AnyPart } from '../../components/base/SettingsPart.ts';
import { askAddress, isWebAddress } from '../../components/workshop/base/ask-address.ts';
import { menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { aspectRatios, detectAspectRatio, heightFor } from './aspect-ratio.ts';
import type { FilePlayer } from './FilePlayer.ts';
import type { QZ_AudioPlayer_ID } from './QZ_AudioPlayer_ID.ts';
import type { QZ_VideoPlayer_ID } from './QZ_VideoPlayer_ID.ts';

type Kind = FilePlayer & Generated;

/** A font is of use to a player once it has a caption, which is short enough to be written by hand. */
const isOfUse = ({ title }: AnyPart, { components }: { readonly components: readonly FilePlayer[] }) =>
  title !== 'Write with AI' && (title !== 'Font' || components.some(({ text }) => String(text).trim() !== ''));

/** The file and the caption come first, then what the kind plays it by. */
export class PlayerToolbar<C extends Kind> extends PowerUpToolbar<C> {
  override controls(): unknown[] {
    // With several players selected, both tools act on the first. The panel below offers them for
    // a single one only.
    const [player] = this.components;
    return player ? [toolButton('File', 'paperclip', (event) => chooseFile(event, player)), captionTool(player)] : [];
  }

  protected override shows(part: AnyPart): boolean {
    // Can only hide more: a part that is of use may still be held back by the parent.
    return isOfUse(part, this) && super.shows(part);
  }
}

export class PlayerPanel<C extends Kind> extends PowerUpPanel<C> {
  override controls(): unknown[] {
    const [player, other] = this.components;
    // None or several selected give an empty list, to which the subclasses can still add their own
    // rows.
    if (!player || other) return [];
    return [
      html`<button class="qz-btn" aria-haspopup="menu" @click=${(event: MouseEvent) => chooseFile(event, player)}>Choose file</button>`,
      html`<button class="qz-btn" @click=${() => player.writeCaption()}>Caption</button>`,
    ];
  }

  protected override shows(part: AnyPart): boolean {
    return isOfUse(part, this) && super.shows(part);
  }
}

const captionTool = (player: FilePlayer) => toolButton('Caption', 'text-caption', () => player.writeCaption());

function chooseFile({ currentTarget }: Event, player: FilePlayer): void {
  // Read at once, because the browser clears `currentTarget` after the event, and the item for a
  // link needs the anchor later.
  const anchor = currentTarget as HTMLElement;
  const { noun } = player.file;
  const items: MenuItem[] = [
    { label: `Upload a ${noun}`, icon: 'upload', run: () => player.upload() },
    { label: `Link to a ${noun}`, icon: 'link', run: () => askForLink(anchor, player) },
  ];
  openMenu(anchor, items);
}

function askForLink(anchor: HTMLElement, player: FilePlayer): void {
  const { ending, question, noun } = player.file;
  // The ID of an uploaded file is no address, so the field then starts empty.
  const isLink = isWebAddress(String(player.fileID));
  // An empty address is refused with a notice, and a fitting ending is accepted without a
  // question. For a PDF, 'a.PDF?x=1' passes, while 'a.pdf#page=2' has to be confirmed. An `ending`
  // must not carry the `g` flag, since `test` would then remember its position between calls.
  const accepts = async (address: string) => {
    if (!address) display_ActionIndicator('Enter a valid URL');
    return address !== '' && (ending.test(address) || (await confirm(question, { action: 'Link' })));
  };
  askAddress(anchor, { label: `Address of the ${noun}`, value: isLink ? player.fileID : '', action: 'Link', accepts }, (address) =>
    player.linkTo(address),
  );
}

/**
 * Taken from the video player, but the sound player spreads the same `playing` defaults and so has
 * these fields too.
 */
type Timed = Pick<QZ_VideoPlayer_ID, 'autoplay' | 'loop' | 'muted' | 'volume' | 'playbackRate'>;
/**
 * Each key has to be exactly what `String` makes of the number: '1' is found, '1.0' would not be.
 */
const rates = { '0.5': '0.5×', '1': '1×', '1.25': '1.25×', '1.5': '1.5×', '2': '2×' };

/** How a file plays, of which the first component shows its own. */
function property<Name extends keyof Timed>(panel: Settings<QZ_Component>, name: Name): Property<Timed[Name]> {
  // Shared by `write` and `preview`, so that what is previewed is also what gets written.
  const assign = (value: Timed[Name]) => (player: QZ_Component) => void Object.assign(player, { [name]: value });
  return {
    value: (panel.components[0] as unknown as Timed | undefined)?.[name] as Timed[Name],
    write: (value) => panel.edit(assign(value)),
    preview: (value) => panel.preview(assign(value)),
  };
}

const playingTools = (panel: Settings<QZ_Component>) => [
  toggleButton('Loop', property(panel, 'loop'), 'repeat'),
  toggleButton('Muted', property(panel, 'muted'), 'volume-off'),
];

function playingRows(panel: Settings<QZ_Component>): unknown[] {
  const rate = property(panel, 'playbackRate');
  // The list works with text while the component stores a number: 1.5 is shown as '1.5' and
  // written back as 1.5. A stored speed such as 1.75 has no entry in `rates`.
  const asText = { value: String(rate.value) as keyof typeof rates, write: (value: string) => rate.write(Number(value)) };
  // The volume is stored from 0 to 1 and shown in percent, so 0.35 reads '35%'. Rounding hides the
  // remainders of the multiplication, as 0.55 * 100 is slightly more than 55.
  return [
    switchBox('Play by itself', property(panel, 'autoplay'), { width: 'wide' }),
    switchBox('Loop', property(panel, 'loop'), { width: 'wide' }),
    switchBox('Muted', property(panel, 'muted'), { width: 'wide' }),
    slider('Volume', property(panel, 'volume'), { min: 0, max: 1, step: 0.05, toText: (value) => `${Math.round(value * 100)}%` }),
    dropDown('Speed', asText, rates, { width: 'wide' }),
  ];
}

const looks = { minimal: 'Rectangle', circle: 'Circle' };

export class QZ_VideoPlayer_IDQuickSettings extends PlayerToolbar<QZ_VideoPlayer_ID & Kind> {
  override controls(): unknown[] {
    const [first] = this.components;
    // The button knows only on and off, so `shape` turns that into one of the two themes for each
    // selected video.
    const isRound = { value: first?.playerTheme === 'circle', write: (isOn: boolean) => this.edit((each) => shape(each, isOn)) };
    return [...super.controls(), toggleButton('Round', isRound, 'circle'), ...playingTools(this)];
  }
}

const shape = (player: QZ_VideoPlayer_ID, isRound: boolean) => Object.assign(player, { playerTheme: isRound ? 'circle' : 'minimal' });

export class QZ_VideoPlayer_IDSettings extends PlayerPanel<QZ_VideoPlayer_ID & Kind> {
  override controls(): unknown[] {
    const [first] = this.components;
    // Without a video there is no size from which to find the proportions.
    if (!first) return [];
    // The proportions are not stored but found from the size: 480 by 270 is about 1.78 and shows
    // as '16:9'. Choosing '4:3' keeps each video's own width and sets its height, here to 360. For
    // 'custom', `heightFor` gives undefined and the height stays as it is.
    const ratio = {
      value: detectAspectRatio(first.width, first.height),
      write: (value: (typeof aspectRatios)[number]) =>
        this.edit((each) => Object.assign(each, { height: heightFor(each.width, value) ?? each.height })),
    };
    const options = Object.fromEntries(aspectRatios.map((name) => [name, name === 'custom' ? 'Custom' : name]));
    return [
      ...super.controls(),
      dropDown('Shape', this.property('playerTheme'), looks, { width: 'wide' }),
      dropDown('Proportions', ratio as Property<string>, options, { width: 'wide' }),
      switchBox('Controls', this.property('showControls'), { width: 'wide' }),
      ...playingRows(this),
    ];
  }
}

const waves = { minimal: 'Bar', waveform: 'Waveform' };

/** All that are selected take the look, and are then let go. */
function waveOf(panel: Settings<QZ_AudioPlayer_ID & Kind>): Property<keyof typeof waves> {
  const { components, editor } = panel;
  return {
    value: components[0]?.playerTheme,
    write(playerTheme) {
      // The edit comes first, while the selection it applies to still stands. A single sound stays
      // selected afterwards.
      panel.edit((player) => Object.assign(player, { playerTheme }));
      if (components.length > 1) editor.clearSelection();
    },
  };
}

export class QZ_AudioPlayer_IDQuickSettings extends PlayerToolbar<QZ_AudioPlayer_ID & Kind> {
  override controls(): unknown[] {
    return [...super.controls(), menuTool('Look', 'activity', choiceItems(waveOf(this), waves)), ...playingTools(this)];
  }
}

/**
 * The look and the rows for playing also show for several sounds, when the parent's list is empty.
 */
export class QZ_AudioPlayer_IDSettings extends PlayerPanel<QZ_AudioPlayer_ID & Kind> {
  override controls(): unknown[] {
    return [...super.controls(), dropDown('Look', waveOf(this), waves, { width: 'wide' }), ...playingRows(this)];
  }
}
