import Format from 'typebox/format';
import { Value } from 'typebox/value';

import { FAILURES, errorOf } from '../../shared/failures';
import { isRecord } from '../../shared/values';
import { argumentNames, withKnownNames } from './known-names';
import type { AgentTool } from './tool';

const MAX_PROBLEMS = 5;

// By the JSON schema standard, formats are only notes. Checked, they would refuse an address with Chinese characters, or a
// time without a time zone.
Format.Clear();

/**
 * Validates the arguments of a tool call against its JSON schema. Values of a wrong type are coerced where their
 * meaning is clear; other validation errors are thrown as text, so that the model can correct its call.
 */
export function fitArguments(
  tool: Pick<AgentTool, 'name' | 'parameters' | 'accepts' | 'isStrict'>,
  sent: unknown,
): Record<string, unknown> {
  const { name, parameters, accepts = parameters } = tool;
  const args = coerce(isRecord(sent) ? withKnownNames(tool, sent) : sent, accepts);
  const known = argumentNames(tool);
  const unknown = isRecord(args) && known ? Object.keys(args).filter((arg) => !known.includes(arg)) : [];
  if (isRecord(args) && unknown.length === 0 && matches(args, accepts)) return args;
  const problems = Value.Errors(accepts, args).slice(0, MAX_PROBLEMS).map(describeProblem);
  if (unknown.length > 0) {
    problems.push(`there is no ${unknown.join(', ')}. The arguments are: ${known?.join(', ')}`);
  }
  throw errorOf(FAILURES.invalidArguments, { name, reason: problems.join('; ') });
}

function describeProblem(problem: ReturnType<typeof Value.Errors>[number]): string {
  const allowed = problem.keyword === 'enum' ? `: ${problem.params.allowedValues.join(', ')}` : '';
  return `${problem.instancePath.slice(1)} ${problem.message}${allowed}`.trim();
}

/** A schema that cannot be evaluated accepts everything: the server it came from validates the arguments itself. */
function matches(value: unknown, schema: object): boolean {
  try {
    return Value.Check(schema, value);
  } catch {
    return true;
  }
}

/** Type coercion: models write "12" for 12, null for an omitted value, a list as JSON text, and one item for a list. */
function coerce(value: unknown, schema: unknown): unknown {
  if (!isRecord(schema) || matches(value, schema)) return value;
  const choices = schema.anyOf ?? schema.oneOf;
  if (Array.isArray(choices)) {
    const coerced = choices.map((choice: unknown) => ({ choice, value: coerce(value, choice) }));
    return (coerced.find((one) => isRecord(one.choice) && matches(one.value, one.choice)) ?? { value }).value;
  }
  switch (schema.type) {
    case 'object':
      return coerceObject(fromJson(value), schema);
    case 'array': {
      const list = fromJson(value);
      return (Array.isArray(list) ? list : [list]).map((item: unknown) => coerce(item, schema.items));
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

function coerceObject(value: unknown, schema: Record<string, unknown>): unknown {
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
    .map(([name, property]) => [name, coerce(property, properties[name])]);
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
