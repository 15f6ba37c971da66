type Variables = Record<string, string | number>;

/** Replaces "{{name}}" placeholders in all strings of a template. Numbers are inserted as text, too. */
export function resolveTemplate<Template>(template: Template, variables: Variables): Template;
export function resolveTemplate(template: unknown, variables: Variables): unknown {
  if (typeof template === 'string') return interpolateString(template, variables);
  if (Array.isArray(template)) return template.map((item: unknown) => resolveTemplate(item, variables));
  if (typeof template !== 'object' || template === null) return template;
  return Object.fromEntries(
    Object.entries(template).map(([key, value]) => [key, resolveTemplate(value, variables)]),
  );
}

/** Keeps placeholders that have no value, so that the error of the service shows what is missing. */
const interpolateString = (text: string, variables: Variables): string =>
  text.replace(/\{\{(\w+)\}\}/g, (placeholder, name: string) =>
    Object.hasOwn(variables, name) ? String(variables[name]) : placeholder,
  );
