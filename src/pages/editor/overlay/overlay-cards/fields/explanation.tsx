import { useState } from 'preact/hooks';
import { Button, Window } from '../../../ui/index.ts';
import { type FieldProps, labelOf } from './field-view.ts';

/** No setting: what the overlay's makers say about it. */
export function Explanation({ field }: FieldProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button dense kind="quiet" icon="help" onPress={() => setOpen(true)}>
        {labelOf(field)}
      </Button>
      {isOpen && (
        <Window title={field.title ?? labelOf(field)} onClose={() => setOpen(false)}>
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: it comes with the overlay's own script. */}
          <div class="card-explanation" dangerouslySetInnerHTML={{ __html: field.html ?? '' }} />
        </Window>
      )}
    </>
  );
}
