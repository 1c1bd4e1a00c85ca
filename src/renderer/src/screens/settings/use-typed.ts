import { useState } from 'react';

/** What is typed over the stored values of a form. It outlasts every new read, until it is saved. */
export function useTyped<Values extends object>() {
  const [typed, setTyped] = useState<Partial<Values>>({});
  return {
    typed,
    type: (values: Partial<Values>) => setTyped((before) => ({ ...before, ...values })),
    /** What was typed since it was sent stays, and so does what wasn't among the `sent`. */
    saved: (sent = Object.keys(typed) as (keyof Values)[]) =>
      setTyped((now) => {
        const left = { ...now };
        for (const key of sent) if (now[key] === typed[key]) delete left[key];
        return left;
      }),
    /** For a form that turns to something else. */
    restart: (values: Partial<Values> = {}) => setTyped(values),
  };
}
