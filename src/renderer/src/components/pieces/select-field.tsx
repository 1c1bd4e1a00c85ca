/*
 * Draws a labelled drop-down, its options under headings where they have a `group`. `SelectField`
 * hands the label, hint and error to `Field` and the remaining props to the `<select>`, where the
 * props from `Field` are spread later and so win. A choice goes back to the caller as the option's
 * own typed `value`, found by its index.
 */
import type { ComponentProps } from 'react';
import styles from './control.module.css';
import { Field, type FieldProps } from './field.tsx';

export interface SelectOption<Value> {
  value: Value;
  label: string;
  disabled?: boolean;
  /** The heading it stands under, with the options next to it that have the same one */
  group?: string;
}

type Select = Omit<ComponentProps<'select'>, keyof FieldProps | 'value' | 'onChange' | 'children'>;

interface SelectFieldProps<Value> extends FieldProps, Select {
  /**
   * Options of one group have to stand together: the index picked counts them as drawn, group by
   * group, but is looked up in this order.
   */
  options: readonly SelectOption<Value>[];
  value: Value;
  onChange: (value: Value) => void;
}

export function SelectField<Value extends string>({
  options,
  value,
  onChange,
  ...props
}: SelectFieldProps<Value>) {
  const { label, hint, error, describedBy, layout, id, ...select } = props;
  return (
    <Field label={label} hint={hint} error={error} describedBy={describedBy} layout={layout} id={id}>
      {(control) => (
        <select
          {...select}
          {...control}
          className={styles.select}
          value={value}
          onChange={(event) => onChange(options[event.target.selectedIndex]!.value)}
        >
          {[...Map.groupBy(options, ({ group }) => group)].map(([group, members]) => {
            const choices = members.map((option) => (
              <option key={option.value} value={option.value} disabled={option.disabled}>
                {option.label}
              </option>
            ));
            // Options without a group share the key `undefined` and stand bare, where the first of
            // them comes.
            return group === undefined ? (
              choices
            ) : (
              <optgroup key={group} label={group}>
                {choices}
              </optgroup>
            );
          })}
        </select>
      )}
    </Field>
  );
}
