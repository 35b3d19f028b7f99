/*
 * Ties the personas into the editor through a bar button, entries in the dock menu, receivers for
 * the room's events and hooks for starting and joining. What the user sets off goes through
 * controller.run, with the controller's module imported lazily. News from the room and changes of
 * the section go to qz_main.personaController by optional chaining instead, so they do nothing
 * while there is no controller.
 */
import type { ProjectStart } from '#contract/ai/start-prompt.ts';
import type { LibraryAnswer } from '#contract/rooms/persona-library.ts';
import { type HeardOf, type PersonaHistory, personaEvents } from '#contract/rooms/personas.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import { readSidebarPersonas, sidebarSection } from '#editor/model/saved/sidebar-personas.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { pillButton } from '../../window/tool-pill.ts';
import { loadDock } from './dock-state.ts';
import { personasOn } from './personas-on.ts';

const controller = new Lazy('personaController', async () => (await import('./PersonaController.ts')).PersonaController);
const toggle = controller.run((personas, button: HTMLElement) => personas.renderConceptBuilderMenu(button));

/**
 * A start that names a persona places it from the library; one without opens the library with the
 * user's words.
 */
const begin = controller.run((personas, { persona, words }: ProjectStart) =>
  persona ? personas.library.place(persona) : personas.library.openForNewPlacementGenerate(words),
);

/** How a turn goes on, before it is done. */
const streamed = personaEvents.filter((name) => name !== 'conceptbuilder-done');

/** Colleagues made of AI, who stand on the board and talk in the dock. */
export const personas: Feature<BoardController> = {
  controller,
  notInFiles: true,
  parts: {
    barMiddle: () => pillButton('qzConceptBuildersBtn', 'Rozuduv Edidoris: AI colleagues', 'users', toggle),
  },
  sections: { [sidebarSection]: () => qz_main.personaController?.followSidebar() },
  menus: {
    // Both lists stay empty without a connection. Personas on the page need a conceptBuilderId to
    // be listed, while those of the sidebar come straight from their records, so they appear
    // before a component has been built.
    dock: ({ page, dockAgent, projectSections }) => [
      ...(qz_main.rtc ? personasOn(page) : [])
        .filter(({ conceptBuilderId }) => conceptBuilderId)
        .map((persona) => ({
          label: persona.characterName || persona.kindTitle,
          icon: 'message-chatbot' as const,
          checked: dockAgent !== null && dockAgent === qz_main.personaController?.chatOf(persona),
          run: () => void persona.enterChatMode(),
        })),
      ...(qz_main.rtc ? readSidebarPersonas(projectSections.get(sidebarSection)) : []).map(({ cid, characterName }) => ({
        label: characterName || 'Rozuduv Edidori',
        hint: 'Sidebar',
        icon: 'message-chatbot' as const,
        checked: dockAgent !== null && dockAgent === qz_main.personaController?.openChatOf(cid),
        run: controller.run((personas) => personas.sidebar.enterByCid(cid)),
      })),
    ],
  },
  receivers: {
    ...Object.fromEntries(
      streamed.map((name) => [name, (news: HeardOf<typeof name>) => qz_main.personaController?.hear(name, news)] as const),
    ),
    'conceptbuilder-done': (news: HeardOf<'conceptbuilder-done'>) => qz_main.personaController?.finish(news),
    aiconceptbuilder: (answer: PersonaHistory & { readonly reqid?: string; readonly memory?: string }) => {
      // An answer with a `reqid` belongs to a call that waits for it; one without is a loaded
      // session.
      if (answer.reqid) qz_main.rtc?.replies.get(answer.reqid)?.(answer);
      else qz_main.personaController?.onSessionLoaded(answer);
    },
    conceptbuilderlibrary: (answer: LibraryAnswer) => qz_main.rtc?.replies.get(answer.reqid ?? '')?.(answer),
  },
  start(editor) {
    const cid = new URLSearchParams(location.search).get('heyveka');
    const open = loadDock(editor);
    // A persona named in the address goes before the remembered dock, so at most one of the two is
    // opened.
    if (!cid && open) void controller.run((personas) => personas.restoreDock(open))();
    if (cid) void controller.run((personas) => personas.applyConceptBuilderChrome(cid))();
  },
  joined({ EDITOR }) {
    qz_main.personaController?.load();
    const { AIMODESHOT: start } = qz_main;
    // Other kinds of start are left in AIMODESHOT untouched.
    if (!start?.persona && start?.dialog !== 'conceptbuildergen') return;
    // Cleared before begin(), so that joining again does not repeat the start. It is cleared for
    // those who cannot edit as well, for whom nothing begins.
    qz_main.AIMODESHOT = undefined;
    if (EDITOR) begin(start);
  },
};
