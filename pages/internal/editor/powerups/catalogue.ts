/*
 * Describes the power-ups that can be chosen, as plain data sorted into named groups. Each entry
 * comes from `kind`, and some add further fields on top of its result. The search words of the
 * design and video kinds are partly built from the preset lists when the module loads, so a size
 * added to those lists can be found here without a change.
 */
import { PRESETS, type SizePreset, VIDEO_PRESETS, wordsOfSize } from '#contract/powerups/design/presets.ts';
import { type Family, kind } from '../components/base/family.ts';

/** The names of the sizes, by which a search finds the kind that has them. */
const namesOf = (sizes: readonly SizePreset[]) => sizes.map(wordsOfSize).join(' ');

/**
 * Each `kind` call gives an id, a title, search words and one or two SVG paths; the 3D model has
 * just one. The id of the code block is also the name of its class, so the two must change
 * together. Search words may overlap: `story` stands with Storyboard, Design and Video maker. The
 * drawings lie between x 10 and 87 and y 5.5 and 50.5. In the first, `M14.5 8.5h20v39h-20z` is a
 * column from 14.5, 8.5 to 34.5, 47.5. Fields after a spread win over those from `kind`.
 * `satisfies` checks the shape without widening the type.
 */
export default {
  order: 90,
  groups: {
    Planning: [
      kind(
        'QZ_Kanban_ID',
        'Kanban board',
        'power-up tasks cards lists columns backlog sprint to do',
        'M14.5 8.5h20v39h-20zM38.5 8.5h20v21h-20zM62.5 8.5h20v30h-20z',
        'M18 13h13v6h-13zM18 22h13v6h-13zM18 31h13v6h-13zM42 13h13v6h-13zM66 13h13v6h-13zM66 22h13v6h-13z',
      ),
      kind(
        'QZ_Calendar_ID',
        'Event calendar',
        'power-up events month week day year agenda schedule ical',
        'M20.5 8.5h56v39h-56zM20.5 17.5h56M20.5 27.5h56M20.5 37.5h56M34.5 17.5v30M48.5 17.5v30M62.5 17.5v30',
        'M23 21h9v4h-9zM51 31h9v4h-9zM37 41h9v4h-9z',
      ),
      kind(
        'QZ_Swimlane_ID',
        'Swimlane',
        'power-up lanes rows process flow pool',
        'M14.5 8.5h68v39h-68zM14.5 21.5h68M14.5 34.5h68M24.5 8.5v39',
        'M30 12h12v6h-12zM47 25h12v6h-12zM64 38h12v6h-12z',
      ),
      kind(
        'QZ_GanttChart_ID',
        'Gantt chart',
        'power-up tasks schedule project plan roadmap dates bars',
        'M14.5 8.5h68v39h-68zM32.5 8.5v39M14.5 16.5h68',
        'M18 22h11v2h-11zM18 31h11v2h-11zM18 40h11v2h-11zM37 20h18v6h-18zM48 29h20v6h-20zM62 38h16v6h-16z',
      ),
      kind(
        'QZ_Timeline_ID',
        'Timeline',
        'power-up events history milestones roadmap dates',
        'M12 28.5h72M16.5 8.5h22v11h-22zM37.5 37.5h22v11h-22zM58.5 8.5h22v11h-22zM27.5 20v8M48.5 29v8M69.5 20v8',
        'M25 26h5v5h-5zM46 26h5v5h-5zM67 26h5v5h-5z',
      ),
      kind(
        'QZ_StoryBoard_ID',
        'Storyboard',
        'power-up frames shots scenes characters film video movie script comic story',
        'M14.5 8.5h20v14h-20zM38.5 8.5h20v14h-20zM62.5 8.5h20v14h-20zM14.5 31.5h20v14h-20zM38.5 31.5h20v14h-20zM62.5 31.5h20v14h-20z',
        'M16 25h14v2h-14zM40 25h14v2h-14zM64 25h14v2h-14zM43 35h11v7h-11z',
      ),
    ],
    Design: [
      kind(
        'QZ_Design_ID',
        'Design',
        `poster flyer slide social media post presentation logo business card brochure banner certificate invitation power-up story graphic canvas picture powerpoint deck newsletter qr code ${namesOf(PRESETS)}`,
        'M26.5 8.5h44v39h-44zM32 40l10-12 7 8 5-5 11 9',
        'M33 14h18v4h-18zM57 19a4 4 0 1 0 8 0 4 4 0 1 0-8 0',
      ),
      kind(
        'QZ_VideoMaker_ID',
        'Video maker',
        `power-up film movie animation scenes motion clip reel ad story timeline ${namesOf(VIDEO_PRESETS)}`,
        'M20.5 8.5h56v39h-56zM20.5 16.5h56M20.5 39.5h56M29.5 8.5v8M40.5 8.5v8M51.5 8.5v8M62.5 8.5v8M29.5 39.5v8M40.5 39.5v8M51.5 39.5v8M62.5 39.5v8',
        'M44 21l12 7-12 7z',
      ),
    ],
    Writing: [
      kind(
        'QZ_Document_ID',
        'Document',
        'power-up text word letter report minutes meeting notes rich page article wiki table callout write',
        'M24.5 6.5h36l11 11v32h-47zM60.5 6.5v11h11M32 28h32M32 34h32M32 40h20',
        'M32 16h18v5h-18z',
      ),
      kind(
        'QZ_Markdown2_ID',
        'Markdown document',
        'power-up text notes md write source wiki',
        'M20.5 8.5h56v39h-56zM28 33v-13l7 8 7-8v13M58 20v12M52.5 27l5.5 6 5.5-6',
        'M28 38h40v2h-40z',
      ),
      kind(
        'QZ_CodeBlock_ID',
        'Code block',
        'power-up source program snippet syntax javascript json',
        'M14.5 8.5h68v39h-68zM14.5 17.5h68M32 25l-7 7 7 7M64 25l7 7-7 7M52 23l-8 18',
        'M20 12h16v2h-16z',
      ),
    ],
    'Grid and charts': [
      kind(
        'QZ_BoardTable_ID',
        'Board table',
        'power-up table rows columns fields database list tags people dates votes csv',
        'M14.5 8.5h68v39h-68zM14.5 18.5h68M14.5 28.5h68M14.5 38.5h68M36.5 8.5v39M59.5 8.5v39',
        'M18 12h14v3h-14zM40 21h15v5h-15zM63 31h15v5h-15z',
      ),
      kind(
        'QZ_Spreadsheet_ID',
        'Spreadsheet',
        'power-up table cells grid budget numbers sum invoice calculator formula excel csv',
        'M14.5 8.5h68v39h-68zM14.5 17.5h68M14.5 27.5h68M14.5 37.5h68M26.5 8.5v39M45.5 8.5v39M64.5 8.5v39',
        'M49 31h12v3h-12z',
      ),
    ],
    Simulation: [
      kind(
        'QZ_DataSimulator_ID',
        'Data simulator',
        'power-up simulation model forecast what if scenario growth churn knobs sliders charts',
        'M14.5 8.5h68v39h-68zM62.5 8.5v39M20 40l10-9 9 5 16-19M67 17h11M67 28h11M67 39h11',
        'M69 14h3v6h-3zM74 25h3v6h-3zM70 36h3v6h-3z',
      ),
    ],
    Plans: [
      kind(
        'QZ_FloorPlan_ID',
        'Floor plan',
        'power-up rooms house apartment flat office architecture furniture interior walls doors windows',
        'M14.5 8.5h68v39h-68zM44.5 8.5v12M44.5 30v17.5M44.5 30.5h14M69 30.5h13.5M58.5 30.5a10.5 10.5 0 0 1 10.5 10.5v-10.5',
        'M20 13h12v8h-12zM50 13h8v6h-8zM20 34h8v8h-8z',
      ),
    ],
    Screens: [
      {
        ...kind(
          'QZ_Wireframe_ID',
          'Wireframe',
          'power-up screen phone app web page tablet desktop mockup prototype ui widgets',
          'M34.5 6.5h27v43h-27zM34.5 13.5h27M39 27.5h18M39 32.5h12',
          'M39 17h18v7h-18zM39 38h18v6h-18z',
        ),
        role: 'Screens to draw',
      },
    ],
    Applications: [
      {
        ...kind(
          'QZ_Artifact_ID',
          'Artifact',
          'power-up application app program form quiz countdown calculator game vote lottery draw timer tool interactive ai',
          'M20.5 8.5h56v39h-56zM20.5 17.5h56M48.5 22.5l9 5v9l-9 5-9-5v-9zM39.5 27.5l9 5 9-5M48.5 32.5v9',
          'M24 11h4v4h-4zM31 11h4v4h-4z',
        ),
        o: true,
      },
      {
        ...kind(
          'QZ_PrototypeLite_ID',
          'Prototype',
          'power-up clickable screens app flow mockup interactive phone tablet desktop ai figma',
          'M20.5 6.5h22v43h-22zM54.5 6.5h22v43h-22zM42.5 28h12M50 24l4.5 4-4.5 4',
          'M25 36h13v6h-13zM59 12h13v14h-13z',
        ),
        role: 'Screens to click',
        o: true,
      },
    ],
    Maps: [
      kind(
        'QZ_Maps_ID',
        'Map',
        'power-up world places markers pins geography locations globe',
        'M14.5 14.5l22-6 23 6 22-6v33l-22 6-23-6-22 6zM36.5 8.5v33M59.5 14.5v33',
        'M48 18a6 6 0 0 1 6 6c0 4-6 10-6 10s-6-6-6-10a6 6 0 0 1 6-6z',
      ),
      kind(
        'QZ_MapRegions_ID',
        'Region map',
        'power-up world countries states choropleth colours values geography statistics',
        'M14.5 14.5l22-6 23 6 22-6v33l-22 6-23-6-22 6zM36.5 8.5v33M59.5 14.5v33',
        'M19 19l14-4v13l-14 4zM41 27l14 4v9l-14-4z',
      ),
      kind(
        'QZ_StrategyMap_ID',
        'Strategy map',
        'power-up world plan draw zones circles arrows routes markers logistics territory distance area',
        'M14.5 14.5l22-6 23 6 22-6v33l-22 6-23-6-22 6zM20 38c8-16 16-16 26-10s16 2 24-9M63 18l8 0 0 8',
        'M17 35a4 4 0 1 0 8 0 4 4 0 1 0-8 0',
      ),
    ],
    'Images and web': [
      {
        ...kind(
          'QZ_VideoPlayer_ID',
          'Video',
          'power-up player film movie clip mp4 webm',
          'M14.5 8.5h68v39h-68zM20 41.5h56',
          'M43 17l13 8l-13 8z',
        ),
        isHolder: true,
      },
      {
        ...kind(
          'QZ_AudioPlayer_ID',
          'Sound',
          'power-up music song audio player mp3 podcast voice',
          'M10.5 18.5h76v19h-76zM34 28.5h42',
          'M18 22l11 6l-11 6z',
        ),
        isHolder: true,
      },
      {
        ...kind(
          'QZ_3DModelViewer_ID',
          '3D model',
          'power-up object mesh glb gltf cube viewer',
          'M48.5 8l20 10v20l-20 10l-20-10v-20zM28.5 18l20 10l20-10M48.5 28v20',
        ),
        isHolder: true,
      },
      {
        ...kind(
          'QZ_PDFViewer_ID',
          'PDF',
          'power-up document file pages viewer',
          'M30.5 5.5h25l11 11v34h-36zM55.5 5.5v11h11M36 36h24M36 42h24',
          'M36 22h12v8h-12z',
        ),
        isHolder: true,
      },
    ],
    Diagrams: [
      kind(
        'QZ_MindMap_ID',
        'Mind map',
        'power-up topics branches ideas brainstorm thoughts tree',
        'M36.5 20.5h24v15h-24zM36.5 28c-8 0-6-14-14-14M36.5 28h-14M36.5 28c-8 0-6 14-14 14M60.5 28c8 0 6-10 14-10M60.5 28c8 0 6 10 14 10M10 14h12.5M10 28h12.5M10 42h12.5M74.5 18h12.5M74.5 38h12.5',
        'M41 26h15v4h-15z',
      ),
      kind(
        'QZ_KnowledgeGraph_ID',
        'Knowledge graph',
        'power-up topics relationships bubbles network concept map links',
        'M38 28a10 10 0 1 0 20 0 10 10 0 1 0-20 0M19 14a6 6 0 1 0 12 0 6 6 0 1 0-12 0M67 12a5 5 0 1 0 10 0 5 5 0 1 0-10 0M64 42a7 7 0 1 0 14 0 7 7 0 1 0-14 0M17 42a5 5 0 1 0 10 0 5 5 0 1 0-10 0M30 17l9.5 6M57 23l10.5-8.5M57 32l8 6.5M39.5 33.5l-13 6.5',
        'M44 27h8v2h-8z',
      ),
      kind(
        'QZ_TreeDiagram_ID',
        'Tree diagram',
        'power-up organisation chart org hierarchy work breakdown structure site map tree',
        'M36.5 8.5h24v10h-24zM48.5 18.5v9M22.5 36.5v-9h52v9M48.5 27.5v9M11.5 36.5h22v11h-22zM37.5 36.5h22v11h-22zM63.5 36.5h22v11h-22z',
        'M40 12h17v3h-17z',
      ),
      kind(
        'QZ_CustomerJourney_ID',
        'Customer journey',
        'power-up map stages experience service touchpoints emotions feelings steps',
        'M14.5 8.5h68v39h-68zM14.5 18.5h68M14.5 31.5h68M31.5 8.5v39M48.5 8.5v39M65.5 8.5v39M35 42l14-6 16 6 14-8',
        'M35 12h10v3h-10zM52 12h10v3h-10zM69 12h10v3h-10z',
      ),
    ],
  },
} satisfies Family;
