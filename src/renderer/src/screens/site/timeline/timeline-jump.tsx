/*
 * Offers a menu that scrolls to a section of the timeline and moves the focus there.
 */
import { ListTree } from 'lucide-react';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { useWorkspace } from '../workspace.ts';
import styles from './timeline-jump.module.css';
import { TIMELINE_SECTIONS } from './timeline-sections.ts';

/**
 * The empty value matches the select's fixed one, so "Jump to" stays on show; being disabled, it
 * can't be picked.
 */
const OPTIONS = [
  { value: '', label: 'Jump to', disabled: true },
  ...TIMELINE_SECTIONS.map(({ title }) => ({ value: title, label: title })),
];

/** Leads to a section of the lens. It keeps no choice, so that the same one can be made again. */
export function TimelineJump() {
  const { panelId } = useWorkspace();

  function jump(title: string) {
    const panel = document.getElementById(panelId);
    // Relies on the data-section that TimelineLens sets from the same titles.
    const section = panel?.querySelector<HTMLElement>(`[data-section="${title}"] > section`);
    if (!section) return;
    // A section can't take the focus without this.
    section.tabIndex = -1;
    section.scrollIntoView({ block: 'start' });
    section.focus({ preventScroll: true });
  }
  return (
    <div className={styles.jump}>
      <ListTree />
      <SelectField
        label="Jump to timeline section"
        layout="bare"
        options={OPTIONS}
        value=""
        onChange={jump}
      />
    </div>
  );
}
