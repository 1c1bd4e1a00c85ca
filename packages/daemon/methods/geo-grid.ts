import { priceGrid } from '../paid/price/price-grid.ts';
import type { Handlers } from '../server/handler.ts';

export const geoGridHandlers = {
  'geoGrid.snapshot': (input, { storeWork }) => storeWork.read('geoGridSnapshot', input),
  'geoGrid.run': (input, service) => priceGrid(service, input),
} satisfies Partial<Handlers>;
