/*
 * Reads teams, projects and files from Figma for the common adapter interface. `check` and `list`
 * look up teams with `teamOf`, while `list` and `refresh` read files with `filesOf`; both helpers
 * end in `ask`, which sends the token in a header. An item keeps the id of its project beside its
 * own key, because `refresh` finds a file only by reading its project again.
 */
import type { GetProjectFilesResponse, GetTeamProjectsResponse } from '@figma/rest-api-spec';
import { z } from 'zod';
import { Refusal } from '../../Refusal.ts';
import { askTool, mapGently, type OutsideToolAdapter, outsideItem, TokenRefused } from './OutsideToolAdapter.ts';
import { namedShape, outsideId, tokenShape } from './shapes.ts';

const configuration = z.object({
  authToken: tokenShape,
  value: z.array(z.object({ id: outsideId, name: z.string().default('') })).max(50),
});
const options = namedShape.extend({ key: outsideId, projectId: outsideId });

/** The source of a listing is a team; its projects hold files. */
export const figma: OutsideToolAdapter<z.output<typeof configuration>, z.output<typeof options>> = {
  configuration,
  options,
  withTokens: (given, exchange) => ({ ...given, authToken: exchange(given.authToken) }),

  async check({ authToken, value }) {
    const withName = async ({ id }: { id: string }) => {
      // A refused token passes unchanged, since callers treat `TokenRefused` differently from
      // other refusals. Any other failure gets the id of the team in front, as up to 50 teams are
      // checked together.
      const team = await teamOf(authToken, id).catch((error) => {
        throw error instanceof TokenRefused ? error : new Refusal(`Team ${id}: ${error.message}`);
      });
      // The name from Figma replaces the one that was given.
      return { id, name: team.name };
    };
    return { authToken, value: await mapGently(value, withName) };
  },

  async list({ authToken }, team) {
    const { projects } = await teamOf(authToken, team);
    const items = await mapGently(projects, async ({ id, name }) => {
      const files = await filesOf(authToken, String(id));
      return { id: String(id), name, children: files.map((file) => outsideItem(file.key, file)) };
    });
    return { items };
  },

  // A file that has left the project gives undefined, even if it still exists elsewhere.
  refresh: async ({ authToken }, { key, projectId }) => (await filesOf(authToken, projectId)).find((file) => file.key === key),
};

const ask = <Answer>(authToken: string, path: string) =>
  askTool<Answer>('Figma', `${process.env.QZ_FIGMA_API ?? 'https://api.figma.com'}/v1/${path}`, { 'X-Figma-Token': authToken });

const teamOf = (authToken: string, id: string) => ask<GetTeamProjectsResponse>(authToken, `teams/${encodeURIComponent(id)}/projects`);

async function filesOf(authToken: string, projectId: string) {
  const { files } = await ask<GetProjectFilesResponse>(authToken, `projects/${encodeURIComponent(projectId)}/files`);
  return files.map((file) => ({ ...file, projectId }));
}
