/** What a service is called in an address. */
export function slug(service: string): string {
  return service
    .toLowerCase()
    .replaceAll(/[^a-z\d]+/g, '-')
    .replaceAll(/^-|-$/g, '');
}
