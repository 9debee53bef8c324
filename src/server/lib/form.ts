/** The first file of a form that `express.raw` has read, and what it is for. */
export async function formIn(body: unknown, type = ''): Promise<{ file?: File; kind?: string }> {
  if (!Buffer.isBuffer(body)) return {};
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } })
    .formData()
    .catch(() => null);
  const file = [...(form?.values() ?? [])].find((value) => value instanceof File);
  const kind = form?.get('kind');
  return { ...(file && { file }), ...(typeof kind === 'string' && { kind }) };
}
