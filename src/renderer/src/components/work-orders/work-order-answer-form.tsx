import { type FormEvent, useState } from 'react';
import { invoke } from '../../bridge/invoke.ts';
import { Button } from '../pieces/button.tsx';
import { TextAreaField } from '../pieces/text-area-field.tsx';
import styles from './work-order-answer-form.module.css';

interface WorkOrderAnswerFormProps {
  workOrderId: string;
  /** The question; without it the open one is answered. */
  eventId?: string;
  /** Tells this form's field from others on the page. */
  idPrefix: string;
  onAnswered?: (sentence: string) => void;
  onError?: (sentence: string) => void;
}

/** Answers what a coding agent asked, so that its work can go on. The host says how it went. */
export function WorkOrderAnswerForm({
  workOrderId,
  eventId,
  idPrefix,
  onAnswered,
  onError,
}: WorkOrderAnswerFormProps) {
  const [text, setText] = useState('');
  const [isSending, setIsSending] = useState(false);
  const answer = text.trim();

  async function send(event: FormEvent) {
    event.preventDefault();
    if (!answer || isSending) return;
    setIsSending(true);
    try {
      const { workOrder } = await invoke('workOrders.answer', {
        id: workOrderId,
        answer,
        ...(eventId && { eventId }),
      });
      setText('');
      onAnswered?.(`Answered. The Work Order is now ${workOrder.status.replaceAll('_', ' ')}.`);
    } catch (error) {
      onError?.((error instanceof Error && error.message) || 'Could not send the answer.');
    } finally {
      setIsSending(false);
    }
  }

  return (
    <form className={styles.form} aria-label="Answer the agent" onSubmit={send}>
      <TextAreaField
        id={`${idPrefix}-answer`}
        label="Your answer"
        rows={3}
        maxLength={4000}
        value={text}
        onChange={setText}
      />
      <Button type="submit" size="small" disabled={isSending || !answer}>
        {isSending ? 'Sending…' : 'Send answer'}
      </Button>
    </form>
  );
}
