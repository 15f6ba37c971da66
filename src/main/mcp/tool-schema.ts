import { isRecord } from '../../shared/values';

/**
 * Whether the parameters of a tool are a valid JSON schema of an object, as all arguments are. Strict endpoints refuse
 * every request that holds another one, for whichever tool.
 */
export function isToolSchema(schema: unknown): boolean {
  if ((schema ?? undefined) === undefined) return true; // a tool without parameters
  if (!isRecord(schema) || !isSchema(schema)) return false;
  const choices = [schema.anyOf ?? schema.oneOf ?? []].flat();
  const isOther = ({ type }: Record<string, unknown>) => type !== undefined && type !== 'object';
  return !isOther(schema) && !choices.some((choice) => isRecord(choice) && isOther(choice));
}

const TYPES: unknown[] = ['string', 'number', 'integer', 'boolean', 'object', 'array', 'null'];

function isSchema(value: unknown): boolean {
  if (!isRecord(value)) return typeof value === 'boolean';
  const { type = [], properties, items = [], anyOf = [], oneOf = [], allOf = [] } = value;
  return (
    [type].flat().every((name) => TYPES.includes(name)) &&
    Object.values(isRecord(properties) ? properties : {}).every(isSchema) &&
    [items, anyOf, oneOf, allOf].flat().every(isSchema)
  );
}
