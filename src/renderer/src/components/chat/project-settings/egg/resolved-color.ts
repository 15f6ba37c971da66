/** The current value of a CSS colour variable as 0xRRGGBB. */
export function getResolvedColor(cssVarName: string, defaultHex: number): number {
  if (typeof document === 'undefined') return defaultHex;
  try {
    const probe = document.createElement('span');
    probe.style.color = `var(${cssVarName})`;
    // The probe has to be in the document, because a detached element has no computed colour.
    document.body.append(probe);
    const { color } = getComputedStyle(probe);
    probe.remove();
    const [red, green, blue] = color.match(/\d+/g)?.map(Number) ?? [];
    if (red === undefined || green === undefined || blue === undefined) return defaultHex;
    // Packs the channels into one number: rgb(255, 128, 0) gives 16711680 + 32768 + 0, which is
    // 0xff8000.
    return red * 65536 + green * 256 + blue;
  } catch (error) {
    console.error('Failed to resolve theme color:', error);
    return defaultHex;
  }
}
