package org.bukkit.entity;

import org.bukkit.command.CommandSender;

public interface Player extends CommandSender {}
