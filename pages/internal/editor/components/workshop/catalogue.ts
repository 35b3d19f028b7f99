/*
 * Describes the kinds of the Workshop group as plain data: an ID, a label, related words and the
 * paths of an icon. Small helpers supply recurring shapes as path strings, which are simply joined
 * with the strokes of each icon. Kinds that depend on the room or the service are built by
 * online(), which adds a mark to what kind() returns.
 */
import { type Family, kind } from '../base/family.ts';

/**
 * A circle takes two half arcs, because a single SVG arc cannot end where it starts. dot(36, 17,
 * 5) begins at 31 17, runs 10 to the right and 10 back. Each circle starts with an absolute `M`
 * and ends with `z`, so several can be joined with `+` or appended to another path.
 */
const dot = (x: number, y: number, r: number) => `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`;
/**
 * The upright outline, from 24.5 7.5 to 71.5 48.5. It is closed, so whatever is appended has to
 * start with its own `M`.
 */
const card = 'M24.5 7.5h47v41h-47z';
/**
 * The flat outline, from 18.5 16.5 to 77.5 39.5, for kinds that are drawn as a low strip.
 */
const strip = 'M18.5 16.5h59v23h-59z';

/** A kind that needs the people of a room, or the service. */
const online = (...item: Parameters<typeof kind>) => ({ ...kind(...item), o: true });

/**
 * `satisfies` checks the entries against Family and still keeps their exact type. Fields that the
 * helpers do not take, `isOfBoards` and `role`, are added by spreading the result into a new
 * object.
 */
export default {
  order: 91,
  groups: {
    Workshop: [
      online('QZ_Poll_ID', 'Poll', 'vote survey question options results', card, 'M30 14h34v6h-34zM30 25h14v6h-14zM30 36h24v6h-24z'),
      online(
        'QZ_UpvoteIdeas_ID',
        'Upvote ideas',
        'vote brainstorm rank suggestions',
        `${card}M46 20h20M46 37h14`,
        'M30 24l5-8l5 8zM30 41l5-8l5 8z',
      ),
      online('QZ_AllHandsMeeting_ID', 'Show of hands', 'all-hands vote meeting yes no agree', card, 'M30 35l8-14l8 14zM50 21l8 14l8-14z'),
      online(
        'QZ_SpinningWheel_ID',
        'Spinning wheel',
        'random picker draw luck raffle',
        `${dot(48, 28, 20)}M48 8v40M28 28h40M34 14l28 28M62 14l-28 28`,
        'M66 28l9-4v8z',
      ),
      {
        ...online(
          'QZ_AIPromptBox_ID',
          'AI Prompt Box',
          'ai prompt skill generate template reusable instructions',
          `${card}M30 17h24M30 26.5h36v14h-36z`,
          'M58 33.5l4-4l4 4z',
        ),
        isOfBoards: true,
      },
      {
        ...online(
          'QZ_AIConceptBuilder_ID',
          'Rozuduv Edidori',
          'ai persona colleague agent chat concept builder assistant character',
          `${card}M46 17h19M31 31h28M31 38h20`,
          dot(36, 17, 5),
        ),
        role: 'AI colleague',
        isOfBoards: true,
      },
      {
        ...kind(
          'QZ_ClaudeCodeSession_ID',
          'Claude Code Session',
          'coding agent ai program repository terminal developer session',
          `${card}M33 22l6 6l-6 6M44 34h12`,
          'M30 12h14v3h-14z',
        ),
        isOfBoards: true,
      },
      kind(
        'QZ_CheckList_ID',
        'Checklist',
        'to do tasks todo ticks',
        `${card}M30 18l3 3l5-6M44 18h21M30 29l3 3l5-6M44 29h21${dot(34, 39, 3)}M44 39h14`,
      ),
      online(
        'QZ_RSSFeed_ID',
        'News feed',
        'rss atom articles blog',
        `${card}M46 16h20M46 22h13M46 33h20M46 39h13`,
        'M30 13h11v11h-11zM30 31h11v11h-11z',
      ),
      online(
        'QZ_MemberList_ID',
        'Member list',
        'people team participants online',
        `${card}M44 19h21M44 37h15`,
        dot(35, 19, 5) + dot(35, 37, 5),
      ),
      online(
        'QZ_MemberWidget_ID',
        'Presence',
        'who is online members people',
        `${strip}M58 28h13`,
        dot(29, 28, 5) + dot(38, 28, 5) + dot(47, 28, 5),
      ),
      kind('QZ_DownloadFile_ID', 'Download file', 'attachment upload document card', `${strip}M31 21v13M26 29l5 5l5-5M44 25h26M44 31h15`),
      kind('QZ_ColorCode_ID', 'Colour swatch', 'color code hex rgb palette', 'M31.5 7.5h33v41h-33zM39 42h18', dot(48, 24, 11)),
      kind(
        'QZ_FontPreview_ID',
        'Font preview',
        'typeface specimen typography weights',
        `${card}M31 38l8-21l8 21M34 31h10${dot(58, 32, 6)}M64 26v12`,
      ),
    ],
  },
} satisfies Family;
