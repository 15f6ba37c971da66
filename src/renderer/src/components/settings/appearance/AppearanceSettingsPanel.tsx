/*
 * Draws the choices for the look of the app: colour theme, light or dark, message density and
 * lines of conversation preview. The panel keeps no state and stores nothing. A value comes in as
 * a property, and a choice goes straight out through the callback beside it, so a control is given
 * its new value only once the owner passes it back. There is no "Save" here, unlike in the
 * companion panel.
 */
import { AlignJustify, Eye, EyeOff, Monitor, Moon, Palette, Sun } from 'lucide-react';

import type { ColorTheme, MessageDensity, Theme } from '../../../../../shared/types/settings';
import { useText } from '../../../lib/language';
import { FormRow, Section } from '../../ui/Section';
import { SegmentedControl } from '../../ui/SegmentedControl';
import { SETTINGS_TEXT } from '../settings-text';

/**
 * Values and callbacks come in pairs, and the owner must answer a callback with a new value, or
 * the control stays where it was.
 */
interface AppearanceSettingsPanelProps {
  /**
   * The setting and not the look that follows from it, so it may be `system` as well as `light` or
   * `dark`.
   */
  themeSetting: Theme;
  onThemeChange: (theme: Theme) => void;
  colorTheme: ColorTheme;
  onColorThemeChange: (theme: ColorTheme) => void;
  messageDensity: MessageDensity;
  onDensityChange: (density: MessageDensity) => void;
  /**
   * The control offers 0, 1 and 2, where 0 turns the preview off. Another number would match none
   * of its options.
   */
  conversationPreviewLines: number;
  onPreviewLinesChange: (lines: number) => void;
}

export function AppearanceSettingsPanel({
  themeSetting,
  onThemeChange,
  colorTheme,
  onColorThemeChange,
  messageDensity,
  onDensityChange,
  conversationPreviewLines,
  onPreviewLinesChange,
}: AppearanceSettingsPanelProps) {
  const text = useText(SETTINGS_TEXT);
  return (
    <>
      <Section title={text.appearanceTitle} icon={<Palette />} description={text.appearanceDesc}>
        <FormRow label={text.colorTheme}>
          <SegmentedControl
            value={colorTheme}
            options={[
              { value: 'linear', label: text.themeLinear, icon: swatch('#5E6AD2') },
              { value: 'reredorid', label: text.themeReredorid, icon: swatch('#6366F1') },
              { value: 'cupertino', label: text.themeCupertino, icon: swatch('#007AFF') },
              { value: 'gruvbox', label: text.themeGruvbox, icon: swatch('#CC241D') },
              { value: 'aurora', label: text.themeAurora, icon: swatch('#22D3EE') },
            ]}
            onChange={onColorThemeChange}
          />
        </FormRow>
        <FormRow label={text.theme}>
          <SegmentedControl
            value={themeSetting}
            options={[
              { value: 'light', label: text.light, icon: <Sun /> },
              { value: 'dark', label: text.dark, icon: <Moon /> },
              { value: 'system', label: text.system, icon: <Monitor /> },
            ]}
            onChange={onThemeChange}
          />
        </FormRow>
      </Section>
      <Section title={text.densityTitle} icon={<AlignJustify />} description={text.densityDesc}>
        <SegmentedControl
          aria-label={text.densityTitle}
          value={messageDensity}
          options={[
            { value: 'compact', label: text.densityCompact },
            { value: 'default', label: text.densityDefault },
            { value: 'comfortable', label: text.densityComfortable },
          ]}
          onChange={onDensityChange}
        />
      </Section>
      <Section title={text.previewTitle} icon={<Eye />} description={text.previewDesc}>
        <SegmentedControl
          aria-label={text.previewTitle}
          value={conversationPreviewLines}
          options={[
            { value: 0, label: text.previewOff, icon: <EyeOff /> },
            { value: 1, label: text.previewOneLine, icon: <Eye /> },
            { value: 2, label: text.previewTwoLines, icon: <Eye /> },
          ]}
          onChange={onPreviewLinesChange}
        />
      </Section>
    </>
  );
}

/**
 * A constant below its user works because it is called only while the panel renders, when the
 * whole module has run. The colour is an argument, hence the inline style. The dot is hidden from
 * screen readers since the label beside it names the theme.
 */
const swatch = (color: string) => (
  <span className="size-3 rounded-full shadow-raised" style={{ background: color }} aria-hidden />
);
