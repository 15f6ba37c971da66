import { Type } from 'typebox';

/**
 * An HTTP request of any kind, as the skill of a provider describes it. A few fields are named, because some endpoints
 * refuse every tool that has an object without fields.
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
