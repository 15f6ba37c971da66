import { Type } from 'typebox';

/**
 * Schema of an HTTP request, as the skill of a provider describes it. A few properties are listed only because some
 * endpoints refuse tools with an object schema that has none.
 */
export const providerRequest = (description: string) =>
  Type.Object(
    {
      url: Type.Optional(Type.String()),
      method: Type.Optional(Type.String()),
      headers: Type.Optional(Type.Object({ Accept: Type.Optional(Type.String()) }, ANY_OTHERS)),
      body: Type.Optional(Type.Object({ query: Type.Optional(Type.String()) }, ANY_OTHERS)),
    },
    { ...ANY_OTHERS, description, default: {} },
  );

const ANY_OTHERS = { additionalProperties: true };
