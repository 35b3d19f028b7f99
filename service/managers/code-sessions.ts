/*
 * Offers the paths by which a window connects its user to GitHub, and the command that hands a
 * request to `CloudAgents`. A window can ask for the status, then go through `start` and `finish`
 * to connect, and then fetch the repositories. The paths share `asked`, which requires a signed-in
 * caller and turns the result into JSON.
 */
import { z } from 'zod';
import { codeRequests } from '#contract/ai/code-requests.ts';
import { text } from '#contract/shapes.ts';
import { Apps } from '../automations/apps.ts';
import { asJSON } from '../base/as-json.ts';
import type { Caller } from '../base/Caller.ts';
import { command, formPath, type Manager, signedIn } from '../base/manager.ts';
import type { ServicePath } from '../base/paths.ts';
import { CloudAgents } from '../code-sessions/CloudAgents.ts';
import { Connections } from '../connectors/Connections.ts';
import { type GitHubSignIn, github, loginOf, repositoriesOf } from '../connectors/github.ts';
import { SignInPages } from '../connectors/SignInPages.ts';
import { Refusal } from '../Refusal.ts';

/**
 * Stands above the exported object because its keys are built from it as soon as the module loads.
 * `asked` can stand below, since function declarations are hoisted.
 */
const path = '/call/api/codesession/github/';

/** How a window sets up a session that works here: the user, their sign-in at GitHub, and their repositories. */
export default {
  paths: {
    [`POST ${path}status`]: asked({}, ({ service, user }) => {
      const agents = service.use(CloudAgents);
      return {
        allowed: agents.isAllowed(user),
        configured: agents.isSetUp && github.page?.isSetUp() === true,
        connected: service.use(Connections).isConnected(user, 'github'),
      };
    }),
    [`POST ${path}repos`]: asked({}, async ({ service, user }) => {
      const { app } = service.use(Apps).connected(user, 'github');
      const signIn = service.use(Connections).signInOf(user, app) as GitHubSignIn;
      // Both requests run at the same time, and if either fails the whole answer fails.
      const [login, repos] = await Promise.all([loginOf(signIn), repositoriesOf(signIn)]);
      return { login, repos };
    }),
    /** The browser comes back to the machine of the user who has begun. */
    [`POST ${path}start`]: asked({ compid: text, back: text }, ({ service, user }, { back }) => ({
      url: service.use(SignInPages).begin(user, 'github', back),
    })),
    [`POST ${path}finish`]: asked({ state: text, claim: text }, async ({ service, user }, { claim }) => {
      const { connected, error } = await service.use(SignInPages).finish(user, 'github', claim);
      // `||` also replaces an empty error text, so that the user gets a message in either case.
      if (!connected) throw new Refusal(error || 'GitHub could not be connected. Try again.');
      return { connected };
    }),
  },
  commands: {
    codesession: command('Editor', z.object({ request: z.discriminatedUnion('t', codeRequests) }), ({ service }, socket, { request }) => {
      // Not awaited: the command returns while the session's work goes on.
      void service.use(CloudAgents).take(socket, request);
      return undefined;
    }),
  },
  tidy: (service) => service.use(CloudAgents).tidy(),
} satisfies Manager;

function asked<Shapes extends z.ZodRawShape>(
  shapes: Shapes,
  answer: (caller: Caller, fields: z.output<z.ZodObject<Shapes>>) => object | Promise<object>,
): ServicePath {
  // The answer is passed on as a function, so that `asJSON` runs it and not this wrapper. The cast
  // is needed because TypeScript cannot match the parsed fields to `Shapes` here.
  return formPath(
    shapes,
    signedIn((caller, fields) => asJSON(fields.reply, () => answer(caller, fields as never))),
  );
}
