package org.bukkit.event;

import java.lang.annotation.Retention;
import java.lang.annotation.RetentionPolicy;

/** The server looks for it at run time. */
@Retention(RetentionPolicy.RUNTIME)
public @interface EventHandler {}
