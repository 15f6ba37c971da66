type Line = string | { strong: string } | [label: string, strong: string];

/**
 * The content of a tooltip, one line each. Built as elements, because a text would be read as HTML, and names of notes,
 * tags and folders come from captured web pages.
 */
export const tooltipOf = (...lines: Line[]): HTMLElement => {
  const box = document.createElement('div');
  for (const line of lines) {
    const [label, strong] =
      typeof line === 'string' ? [line] : Array.isArray(line) ? line : ['', line.strong];
    const row = document.createElement('div');
    row.append(label);
    if (strong !== undefined) {
      const bold = document.createElement('b');
      bold.append(strong);
      row.append(bold);
    }
    box.append(row);
  }
  return box;
};
