import { Value } from 'typebox/value';

import { isRecord } from '../../shared/values';
import type { AgentTool } from './tool';

const MAX_PROBLEMS = 5;

/**
 * The arguments of a call as its tool expects them. Where a model only dressed them wrongly they are put right; anything
 * else is thrown as a text from which the model can learn.
 */
export function fitArguments(
  { name, parameters, accepts = parameters }: Pick<AgentTool, 'name' | 'parameters' | 'accepts'>,
  sent: unknown,
): Record<string, unknown> {
  const args = fit(sent, accepts);
  if (isRecord(args) && matches(args, accepts)) return args;
  const problems = Value.Errors(accepts, args)
    .slice(0, MAX_PROBLEMS)
    .map(({ instancePath, message }) => `${instancePath.slice(1)} ${message}`.trim());
  throw new Error(`Invalid arguments for ${name}: ${problems.join('; ')}`);
}

/** A schema from outside that cannot be read forbids nothing: its server checks for itself. */
function matches(value: unknown, schema: object): boolean {
  try {
    return Value.Check(schema, value);
  } catch {
    return true;
  }
}

/** Models write "12" for 12, null for what they leave out, a list as JSON text, and one thing for a list of one. */
function fit(value: unknown, schema: unknown): unknown {
  if (!isRecord(schema) || matches(value, schema)) return value;
  const choices = schema.anyOf ?? schema.oneOf;
  if (Array.isArray(choices)) {
    const fitted = choices.map((choice: unknown) => ({ choice, value: fit(value, choice) }));
    return (fitted.find((one) => isRecord(one.choice) && matches(one.value, one.choice)) ?? { value }).value;
  }
  switch (schema.type) {
    case 'object':
      return fitObject(fromJson(value), schema);
    case 'array': {
      const list = fromJson(value);
      return (Array.isArray(list) ? list : [list]).map((item: unknown) => fit(item, schema.items));
    }
    case 'number':
    case 'integer':
      return typeof value === 'string' && value.trim() ? Number(value) : value;
    case 'boolean':
      return value === 'true' ? true : value === 'false' ? false : value;
    case 'string':
      return typeof value === 'number' || typeof value === 'boolean' ? String(value) : value;
    default:
      return value;
  }
}

function fitObject(value: unknown, schema: Record<string, unknown>): unknown {
  if (!isRecord(value)) return value;
  const properties = isRecord(schema.properties) ? schema.properties : {};
  const required = Array.isArray(schema.required) ? schema.required : [];
  const defaults = Object.entries(properties).flatMap(([name, property]) =>
    required.includes(name) && isRecord(property) && 'default' in property ? [[name, property.default]] : [],
  );
  const needed = required.filter((name) => !defaults.some(([known]) => known === name));
  const isLeftOut = (name: string) => {
    const property = properties[name];
    return (
      (value[name] ?? null) === null &&
      !needed.includes(name) &&
      isRecord(property) &&
      !matches(null, property)
    );
  };
  const given = Object.entries(value)
    .filter(([name]) => !isLeftOut(name))
    .map(([name, property]) => [name, fit(property, properties[name])]);
  return Object.fromEntries([...defaults, ...given]);
}

function fromJson(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    const parsed: unknown = JSON.parse(value);
    return typeof parsed === 'object' && parsed !== null ? parsed : value;
  } catch {
    return value;
  }
}
