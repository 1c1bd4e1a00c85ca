import { deleteTimelineAnnotation } from '#engine/storage/workspace/timeline-annotations.ts';
import { saveTimelineNote, timelineNotes } from '../notes/timeline-notes.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';

export const annotationHandlers = {
  'annotations.list': (filter, { stores }) => ({
    annotations: timelineNotes(stores.workspace, filter).filter(roomInAnswer()),
  }),
  'annotations.save': (note, service, caller) => ({ annotation: saveTimelineNote(service, note, caller) }),
  'annotations.delete': ({ id }, { stores }) => ({ deleted: deleteTimelineAnnotation(stores.workspace, id) }),
} satisfies Partial<Handlers>;
