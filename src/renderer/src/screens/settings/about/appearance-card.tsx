/*
 * Offers the three theme modes and reports the choice to its owner. It holds no state, so the
 * marked option moves only when a new themeMode comes in. The option values must stay those that
 * themeMode can take, or the current mode would have no option.
 */
import { Monitor, Moon, Sun } from 'lucide-react';
import { Choice } from '../../../components/pieces/choice.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import type { GroupProps } from '../group-components.ts';

export function AppearanceCard({
  themeMode,
  onChangeTheme,
}: Pick<GroupProps, 'themeMode' | 'onChangeTheme'>) {
  return (
    <Section
      level={3}
      aria-label="Appearance Theme"
      title="Appearance"
      note="Dark, light, or the same as your system. Dark is the default."
    >
      <Choice
        label="Appearance theme mode"
        size="large"
        data-offline-ok=""
        value={themeMode}
        options={[
          { value: 'dark', label: 'Dark', icon: Moon },
          { value: 'light', label: 'Light', icon: Sun },
          { value: 'system', label: 'System', icon: Monitor },
        ]}
        onChange={onChangeTheme}
      />
    </Section>
  );
}
