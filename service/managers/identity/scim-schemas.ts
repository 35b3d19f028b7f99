/** What a provider asks first: what this service takes, in the words of SCIM 2.0. */
const core = 'urn:ietf:params:scim:schemas:core:2.0:';
export const userSchema = `${core}User`;

/**
 * A whole list needs only the first argument: its length is then the total, and it starts at 1.
 * For a part of a list the caller gives the total and the start, counted from 1: two users from
 * the fourth of five answer totalResults 5, startIndex 4 and itemsPerPage 2.
 */
export const listResponse = (Resources: readonly object[], totalResults = Resources.length, startIndex = 1) => ({
  schemas: ['urn:ietf:params:scim:api:messages:2.0:ListResponse'],
  totalResults,
  startIndex,
  itemsPerPage: Resources.length,
  Resources,
});

const no = { supported: false };
/**
 * A provider goes by these answers, so they have to agree with the paths in scim.ts: PATCH is
 * served there, and the list of users takes a filter.
 */
export const configuration = {
  schemas: [`${core}ServiceProviderConfig`],
  patch: { supported: true },
  bulk: { ...no, maxOperations: 0, maxPayloadSize: 0 },
  filter: { supported: true, maxResults: 100 },
  changePassword: no,
  sort: no,
  etag: no,
  authenticationSchemes: [
    { type: 'oauthbearertoken', name: 'Token of the team', description: 'The SCIM API token that the account settings show once.' },
  ],
};

export const resourceTypes = [{ schemas: [`${core}ResourceType`], id: 'User', name: 'User', endpoint: '/Users', schema: userSchema }];

/**
 * What is given in `more` comes last and wins. Without it an attribute is an optional single text
 * that the provider may write.
 */
const attribute = (name: string, description: string, more: object = {}) => ({
  name,
  type: 'string',
  multiValued: false,
  description,
  required: false,
  caseExact: false,
  mutability: 'readWrite',
  returned: 'default',
  uniqueness: 'none',
  ...more,
});

/**
 * The id is what a resource type names as its schema. The userName is immutable here because
 * `readOperation` in scim.ts refuses to change it.
 */
export const schemas = [
  {
    schemas: [`${core}Schema`],
    id: userSchema,
    name: 'User',
    description: 'A member of the team',
    attributes: [
      attribute('userName', 'The address that the member signs in with', { required: true, mutability: 'immutable', uniqueness: 'server' }),
      attribute('name', 'What colleagues read', {
        type: 'complex',
        subAttributes: [attribute('givenName', 'First name'), attribute('familyName', 'Last name')],
      }),
      attribute('active', 'Whether the member can sign in', { type: 'boolean' }),
      attribute('emails', 'The same address', {
        type: 'complex',
        multiValued: true,
        mutability: 'readOnly',
        subAttributes: [
          attribute('value', 'The address', { mutability: 'readOnly' }),
          attribute('primary', 'It is the only one', { type: 'boolean', mutability: 'readOnly' }),
        ],
      }),
    ],
  },
];
