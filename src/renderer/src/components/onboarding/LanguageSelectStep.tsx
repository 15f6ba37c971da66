/*
 * Asks for the language of the app with one card per language. A click reports the choice at once;
 * there is no button to confirm it.
 */
import type { Language } from '../../../../shared/types/settings';
import { ChoiceCard } from './ChoiceCard';
import { FirstRunScreen } from './FirstRunScreen';
import { StepHeading } from './StepHeading';

/**
 * Only the heading follows the detected language, by using it as a key here, so a further
 * `Language` needs an entry in this record and one in `LANGUAGES`.
 */
const TEXT = {
  en: { title: 'Choose Your Language', subtitle: 'You can change this later in Settings.' },
  zh: { title: '选择语言', subtitle: '你可以在稍后的设置中更改语言。' },
};

/** Each language is described in itself, because the window may show one that the person cannot read. */
const LANGUAGES: { id: Language; label: string; description: string }[] = [
  { id: 'en', label: 'English', description: 'Use Marigrove AI in English' },
  { id: 'zh', label: '简体中文', description: '使用简体中文体验 Marigrove AI' },
];

interface LanguageSelectStepProps {
  detectedLang: Language;
  onSelect: (language: Language) => void;
}

/**
 * The card of the detected language has the focus from the start, so the keyboard can accept it
 * directly. Each card carries its own `lang`, which lets a screen reader pronounce it correctly
 * whatever the window's language is.
 */
export function LanguageSelectStep({ detectedLang, onSelect }: LanguageSelectStepProps) {
  return (
    <FirstRunScreen>
      <div className="mx-auto max-w-lg">
        <img src="/icon.svg" alt="" className="mx-auto mb-6 size-14" />
        <StepHeading {...TEXT[detectedLang]} />
        <div className="mt-8 grid gap-3 sm:grid-cols-2">
          {LANGUAGES.map(({ id, label, description }) => (
            <ChoiceCard
              key={id}
              lang={id === 'zh' ? 'zh-CN' : 'en'}
              autoFocus={id === detectedLang}
              aria-pressed={id === detectedLang}
              onClick={() => onSelect(id)}
            >
              <span className="text-lg font-semibold">{label}</span>
              <span className="mt-1 text-sm text-muted-foreground">{description}</span>
            </ChoiceCard>
          ))}
        </div>
      </div>
    </FirstRunScreen>
  );
}
