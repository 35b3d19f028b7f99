/*
 * Describes each AI tool as data: its words, its optional fields, how its request is made from the
 * state and, for some, how the answer is read and shown. The functions behind these entries come
 * from the neighbouring modules, and the entries tie them to an aitype. A board starts from the
 * same table with some entries replaced and others taken out, so a change to a shared entry can
 * reach boards too. All the choices a user makes live in the state that is handed to these
 * functions, not in the table.
 */
import { numberBox, switchBox } from '#common/widgets/controls.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { AITool, ToolState } from './AITool.ts';
import { block, blockOptions } from './blocks.ts';
import { colorList } from './colors.ts';
import { pickPhoto, pickScreen, sendPicture } from './photos.ts';
import { pictureResult, pictureStyles } from './pictures.ts';
import { readPublicAddress } from './read-public-address.ts';
import { drawForReview, reviewResult } from './reviewing.ts';
import { tableResult } from './tables.ts';

/** The tools in the order of the list. */
const tools = {
  generate_text: {
    title: 'Text',
    icon: 'letter-t',
    hint: 'Writes into the selected texts, or a new one.',
    aitype: 'gentext',
    asks: ['What it should say', 'An invitation to the summer party'],
    actions: [['Write']],
    busy: 'Writing',
    // The ids of the selected texts are collected when the request is made. With no text selected
    // the list is empty. The length is fixed at 100 here, unlike that of a block, which has a
    // slider.
    request: ({ prompt }, editor) => ({ prompt, aitone: '', textLength: 100, components: selectedTexts(editor) }),
  },
  generate_image: {
    title: 'Picture',
    icon: 'photo',
    hint: 'Draws a picture for your images.',
    aitype: 'genimage',
    asks: ['What it should show', 'A lighthouse in the evening'],
    actions: [['Draw']],
    busy: 'Drawing the picture',
    fieldId: 'qzAIToolImgPrompt',
    // Options get an object that holds the editor, while request and forAssistant get the editor
    // itself, hence the unpacking here.
    options: (state, { editor }) => pictureStyles(state, editor),
    request: ({ prompt, style }) => ({ prompt, aistyle: style }),
    forAssistant: ({ prompt, style }) => `Generate image: ${prompt}${style && ` (${style} style)`}`,
    result: pictureResult,
  },
  generate_table: {
    title: 'Table',
    icon: 'table',
    hint: 'Fills a table with what you describe.',
    aitype: 'gentable',
    asks: ['What it should hold', 'The planets with their moons'],
    actions: [['Create']],
    busy: 'Filling the table',
    options: (state) => {
      const write = (rows: number) => {
        state.rows = rows;
      };
      // An emptied box counts as 5, the same number that the request falls back to; the two should
      // change together.
      return numberBox('Rows', { value: state.rows, write }, { min: 1, max: 30, whenEmpty: 5 });
    },
    // A state with 0 or no rows asks for 5, as the box may never have been touched.
    request: ({ prompt, rows }) => ({ prompt, rows: rows || 5 }),
    result: tableResult,
  },
  generate_flow: {
    title: 'Flow',
    icon: 'route',
    hint: 'Draws the steps of something and their decisions.',
    aitype: 'genflow',
    asks: ['What it should show', 'The way of a refund'],
    actions: [['Draw']],
    busy: 'Drawing the flow',
    request: ({ prompt }) => ({ prompt }),
    forAssistant: ({ prompt }) => `Generate flowchart: ${prompt}`,
  },
  generate_colors: {
    title: 'Colours',
    icon: 'palette',
    hint: 'Finds colours that go together.',
    aitype: 'gencolors',
    asks: ['What they are for', 'A museum by the sea'],
    actions: [['Find colours']],
    busy: 'Choosing colours',
    request: ({ prompt }) => ({ prompt }),
    result: colorList,
  },
  generate_ui: {
    title: 'Screen',
    icon: 'app-window',
    hint: 'Draws a screen of components that you can change.',
    aitype: 'genui',
    asks: ['What it should be', 'Sign-in for a library'],
    actions: [['Draw']],
    busy: 'Drawing the screen',
    options: withPictures,
    // The switch from withPictures sets includeImages; it is sent as it stands, on or off.
    request: ({ prompt, includeImages }) => ({ prompt, includeImages }),
    forAssistant({ prompt, includeImages }, editor) {
      // What is off leaves false in the list and is filtered out. With both on, the prompt "Login"
      // gives "Generate wireframe: Login (with images, sketchy style)"; with neither, there are no
      // brackets at all.
      const options = [includeImages && 'with images', editor.isSketchy && 'sketchy style'].filter(Boolean).join(', ');
      return `Generate wireframe: ${prompt}${options && ` (${options})`}`;
    },
  },
  generate_design: {
    title: 'Design',
    icon: 'template',
    hint: 'Makes a poster, a post or a slide.',
    aitype: 'gendesigner',
    asks: ['What it is about', 'Concert of our choir on 12 June'],
    actions: [['Design']],
    busy: 'Designing',
    request: ({ prompt }) => ({ prompt }),
  },
  generate_block: {
    title: 'Custom HTML',
    icon: 'code',
    hint: 'Writes the HTML of a block: a card, a form, a list.',
    aitype: 'genbyoc',
    asks: ['What it should be', 'Opening hours of a café'],
    actions: [['Generate']],
    busy: 'Writing the HTML',
    fieldId: 'qzBYOCGenerateWithAIPrompt',
    whenEmpty: 'A text prompt is required',
    options: (state, { editor }) => blockOptions(state, editor),
    // The slider in blockOptions writes this textLength, in words.
    request: ({ prompt, textLength }) => ({ prompt, textLength }),
    result: block,
  },
  generate_uifromurl: {
    title: 'Screen from a web address',
    icon: 'world',
    hint: 'Makes components of a page of the web.',
    aitype: 'genui4url',
    asks: ['Web address', 'https://'],
    actions: [['Import']],
    busy: 'Reading the page',
    fieldId: 'qzAIToolSourceUIFromURL',
    isAddress: true,
    options: withPictures,
    request({ prompt, includeImages }) {
      const address = readPublicAddress(prompt);
      if (address) return { prompt: address, includeImages };
      void alert('Invalid URL format. Should be like https://www.example.com');
      // Undefined stands for having no request, after the user has been told why.
      return undefined;
    },
  },
  generate_screen: {
    title: 'Screen from a picture',
    icon: 'camera',
    hint: 'Makes components of a screenshot or a sketch.',
    aitype: 'genuiscreen',
    actions: [['Choose a picture…']],
    busy: 'Reading the picture',
    prepare: pickScreen,
    request: sendPicture,
  },
  generate_review: {
    title: 'Design review',
    icon: 'stethoscope',
    hint: 'Looks over a page and says what could be better.',
    aitype: 'genreview',
    actions: [
      ['Review the page', 'page'],
      ['Review the selection', 'selection'],
    ],
    busy: 'Looking at the design',
    ...drawForReview,
    result: reviewResult,
  },
} satisfies Record<string, AITool>;

/**
 * The table is checked with satisfies instead of being given a type, so its exact keys survive and
 * this is a union of them, not just string.
 */
export type AIToolKey = keyof typeof tools;

/** A board has its own ways to draw notes, and is no design to be reviewed. */
const onBoards: Partial<Record<AIToolKey, AITool | undefined>> = {
  generate_flow: {
    ...tools.generate_flow,
    title: 'Whiteboard',
    icon: 'note',
    hint: 'Fills the board with notes in groups.',
    aitype: 'genwhiteboard',
    asks: ['What it is about', 'Looking back on a school trip'],
    busy: 'Writing the notes',
    // This has to be replaced along with the aitype, as the spread would otherwise bring in the
    // wording for a flowchart.
    forAssistant: ({ prompt }) => `Generate whiteboard: ${prompt}`,
  },
  generate_screen: {
    ...tools.generate_screen,
    title: 'Photo of a whiteboard',
    hint: 'Makes notes of a photo of a whiteboard or a pinboard.',
    aitype: 'genmindcove',
    actions: [['Choose a photo…']],
    busy: 'Reading the notes',
    prepare: pickPhoto,
    // The picture is sent as for any screen, and the pretype is added to the address and the empty
    // prompt that come back.
    request: async (state, editor, file) => ({ ...(await sendPicture(state, editor, file)), pretype: 'whiteboard' }),
  },
  generate_colors: undefined,
  generate_review: undefined,
};

/** The tools of an editor, in their order. */
export function toolsOf(isBoard: boolean): Partial<Record<AIToolKey, AITool>> {
  // In a spread, a replaced key keeps the place it had in the first object, so boards show their
  // tools in the same order as other editors. The entries set to undefined are still keys at this
  // point.
  const all: Partial<Record<AIToolKey, AITool | undefined>> = isBoard ? { ...tools, ...onBoards } : tools;
  // This takes out the tools that boards do not have, so that nobody who goes through the list
  // meets an undefined one.
  return Object.fromEntries(Object.entries(all).filter(([, tool]) => tool));
}

/** The answer belongs to these, whatever is selected when it comes. */
const selectedTexts = ({ selectedItems }: EditorController): string[] =>
  selectedItems.flatMap((item) => (isGroup(item) ? item.components : [item])).flatMap(({ RICHTEXT, cid }) => (RICHTEXT ? cid : []));

/**
 * This has to stay a function declaration: the table above names it directly while the module
 * loads, and a const defined down here would not be ready by then. The helper selectedTexts can be
 * a const because it is called only inside a request.
 */
function withPictures(state: ToolState, { editor }: { readonly editor: EditorController }): unknown {
  const write = (isOn: boolean) => {
    state.includeImages = isOn;
    // The switch shows the value from the state, so it is drawn again after each change.
    editor.redraw();
  };
  return switchBox('With pictures', { value: state.includeImages, write }, { width: 'wide' });
}
